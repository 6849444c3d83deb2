import { onScopeDispose } from 'vue';

/**
 * Calls again a fixed time after the last call has ended, so that slow answers never pile up.
 * Ends with the component, or when `stop` is called; `start` begins anew.
 */
export function usePoll(work: () => unknown, milliseconds: number) {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let run = 0;

  function stop() {
    run++;
    clearTimeout(timer);
  }

  function start() {
    stop();
    const own = run;
    const next = async () => {
      try {
        await work();
      } finally {
        if (own === run) timer = setTimeout(next, milliseconds);
      }
    };
    timer = setTimeout(next, milliseconds);
  }

  onScopeDispose(stop);
  return { start, stop };
}
