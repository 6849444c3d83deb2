import { setTimeout as pause } from 'node:timers/promises';
import { messageOf } from '../../core/ipc';
import type { AddLog } from '../../task/manager';

const PATIENCE_MS = 5 * 60_000;
const LEAST_TRIES = 10;
const LONGEST_PAUSE_MS = 5000;

/** The CA gave no verdict on a request: the same request may succeed later. */
export class UnavailableError extends Error {
  /** Set when the CA is only busy. */
  retryAfterMs?: number;
}

/** The CA is still at work. */
export class PendingError extends Error {
  override message = '等待证书颁发机构的结果超时';
}

/** The CA's last word. */
export class VerdictError extends Error {}

interface Waiting {
  onLog: AddLog;
  /** Ends the pauses. */
  signal?: AbortSignal;
}

/** Tries a step ten times and for five minutes at least, as long as its failures may pass. */
async function persist<Result>(
  step: () => Promise<Result>,
  mayPass: (error: unknown) => boolean,
  { onLog, signal }: Waiting,
): Promise<Result> {
  let waited = 0;
  for (let tries = 1; ; tries++) {
    try {
      return await step();
    } catch (error) {
      const isOver = tries >= LEAST_TRIES && waited >= PATIENCE_MS;
      if (isOver || !mayPass(error)) throw error;
      const { retryAfterMs } = error as UnavailableError;
      const milliseconds = retryAfterMs ?? Math.min(1000 * 2 ** (tries - 1), LONGEST_PAUSE_MS);
      if (!(error instanceof PendingError))
        onLog(`${messageOf(error)}，${Math.ceil(milliseconds / 1000)} 秒后重试`);
      await pause(milliseconds, undefined, { signal });
      waited += milliseconds;
    }
  }
}

/** For a request that can fail without harm: only a busy CA is asked again. */
export const whenFree = <Result>(request: () => Promise<Result>, waiting: Waiting) =>
  persist(request, (error) => Boolean((error as UnavailableError).retryAfterMs), waiting);

/** For work of the CA: whatever goes wrong, only its verdict ends the wait. */
export const whenDone = <Result>(step: () => Promise<Result>, waiting: Waiting) =>
  persist(step, (error) => !(error instanceof VerdictError), waiting);
