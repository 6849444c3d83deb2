import { onScopeDispose, ref } from 'vue';

/**
 * Repeats a reading at a fixed pace; a slow one makes the next wait its turn, so that answers never pile up.
 * Begins with `start`, which may be called again to begin anew, and ends with `stop` or with the component.
 */
export function usePoll(read: () => unknown, milliseconds: number, options: { now?: boolean } = {}) {
  let timer: ReturnType<typeof setInterval> | undefined;

  const running = ref(false);

  function stop() {
    clearInterval(timer);
    running.value = false;
  }

  function start() {
    stop();
    let busy = false;
    const tick = async () => {
      if (busy) return;
      busy = true;
      try {
        await read();
      } finally {
        busy = false;
      }
    };
    timer = setInterval(tick, milliseconds);
    running.value = true;
    if (options.now) void tick();
  }

  onScopeDispose(stop, true);
  return { running, start, stop };
}
