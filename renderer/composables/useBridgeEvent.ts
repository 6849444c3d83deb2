import { onScopeDispose } from 'vue';

/** Follows an event of the main process for as long as the component lives: `useBridgeEvent(api.taskOnProgress, …)`. */
export function useBridgeEvent<Listener>(
  subscribe: (listener: Listener) => () => void,
  listener: Listener,
): void {
  onScopeDispose(subscribe(listener));
}
