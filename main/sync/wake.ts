import { powerMonitor } from 'electron';

/** A computer that wakes up needs a moment to find its network. */
const NETWORK_DELAY = 10_000;

/** Starts a cycle after each sleep. Some systems tell of its end several times. */
export function afterSleep(cycle: (reason: string) => void): void {
  let delay: NodeJS.Timeout | undefined;
  powerMonitor.on('resume', () => {
    clearTimeout(delay);
    delay = setTimeout(cycle, NETWORK_DELAY, '唤醒').unref();
  });
}
