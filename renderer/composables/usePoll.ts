import { onScopeDispose, ref, toValue, type MaybeRefOrGetter } from 'vue';

export interface PollOptions {
  /** Reads at once, not only after the first wait. */
  now?: boolean;
  /** Counts each wait from the end of a read, and takes its length anew each time. */
  afterRead?: boolean;
}

/**
 * Repeats a read, by default at a fixed pace; reads never overlap, so a slow one skips turns.
 * Begins with `start`, which may be called again to begin anew, and ends with `stop` or with the component.
 */
export function usePoll(
  read: () => unknown,
  milliseconds: MaybeRefOrGetter<number>,
  { now, afterRead }: PollOptions = {},
) {
  const running = ref(false);
  let timer: ReturnType<typeof setTimeout> | undefined;
  let round = 0;

  function stop() {
    round++;
    clearTimeout(timer);
    running.value = false;
  }

  function start() {
    stop();
    const own = round;
    let busy = false;
    const wait = () => (timer = setTimeout(tick, toValue(milliseconds)));
    async function tick() {
      if (!afterRead) wait();
      if (busy) return;
      busy = true;
      try {
        await read();
      } finally {
        busy = false;
        if (afterRead && own === round) wait();
      }
    }
    running.value = true;
    if (now) void tick();
    else wait();
  }

  onScopeDispose(stop, true);
  return { running, start, stop };
}
