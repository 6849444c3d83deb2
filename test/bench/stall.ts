import { monitorEventLoopDelay } from 'node:perf_hooks';

const RESOLUTION = 2;
const pause = (milliseconds: number) => new Promise((resolve) => setTimeout(resolve, milliseconds));

/** Runs the work and answers for how many milliseconds at most nothing else could run beside it. */
export async function longestStall(work: () => Promise<unknown>): Promise<number> {
  const delay = monitorEventLoopDelay({ resolution: RESOLUTION });
  delay.enable();
  // The first samples are those of its own start, and none is taken before the first tick after a reset.
  await pause(50);
  delay.reset();
  await pause(5 * RESOLUTION);
  await work();
  await pause(5 * RESOLUTION);
  delay.disable();
  return delay.max / 1e6 - RESOLUTION;
}
