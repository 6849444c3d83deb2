import { useBridgeEvent } from './useBridgeEvent';

/** Reads a state of the main process once and follows its changes. */
export function useBridgeState<State>(
  read: () => Promise<State>,
  subscribe: (listener: (state: State) => void) => () => void,
  show: (state: State) => void,
): void {
  let changed = false;
  useBridgeEvent(subscribe, (state: State) => {
    changed = true;
    show(state);
  });
  // A change that arrives before the reply is the newer state.
  void read().then((state) => changed || show(state));
}
