/*
 * Holds the outcome of the latest search in memory, null until one is recorded.
 */
import type { WebSearchStatus } from '@bridge/ai';

const MAX_ERROR_LEN = 200;

/** Tells the model, and the operator's status, that a search failed. */
export const FAILED = '[搜索失败]';

let lastStatus: WebSearchStatus | null = null;

export const getWebSearchStatus = () => lastStatus;

export function recordWebSearchStatus(success: boolean, result: string): void {
  // The marker is meant for the model, so it is removed before the reason is cut to 200
  // characters.
  const reason = result.startsWith(FAILED) ? result.slice(FAILED.length).trimStart() : result;
  lastStatus = {
    status: success ? 'success' : 'failed',
    time: new Date().toISOString(),
    error: success ? null : reason.slice(0, MAX_ERROR_LEN),
  };
}
