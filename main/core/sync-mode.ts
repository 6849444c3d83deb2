/*
 * Holds the synchronisation mode, stored in the database under `sync:mode` and cached in memory
 * after the first read. Reads go through `getMode`, and `setMode` updates both places.
 * `notOnReplica` wraps request handlers with a check of the current mode.
 */
import type { SyncMode } from '@bridge/sync';
import { database } from './database';

export const MODE_STANDALONE = 'standalone';
export const MODE_PRIMARY = 'primary';
export const MODE_REPLICA = 'replica';
const MODES: readonly unknown[] = [MODE_STANDALONE, MODE_PRIMARY, MODE_REPLICA];

let known: SyncMode | null = null;

const isMode = (value: unknown): value is SyncMode => MODES.includes(value);

export function getMode(): SyncMode {
  if (!known) {
    // A missing or unknown stored value counts as standalone and is not written back.
    const stored = database.getConfig('sync:mode');
    known = isMode(stored) ? stored : MODE_STANDALONE;
  }
  return known;
}

export function setMode(mode: SyncMode): void {
  if (!isMode(mode)) throw new Error(`未知的同步模式: ${mode}`);
  database.setConfig('sync:mode', mode);
  known = mode;
}

export const isReplicaMode = () => getMode() === MODE_REPLICA;
export const isPrimaryMode = () => getMode() === MODE_PRIMARY;

function rejectReplica(): void {
  if (isReplicaMode()) throw new Error('副本端模式下不支持此操作，请在主端执行');
}

/** A replica follows its primary: requests that change shared data are refused there before anything else. */
export const notOnReplica =
  <Args extends unknown[], Result>(handler: (...args: Args) => Result) =>
  (...args: Args): Result => {
    // Checked at each call, so handlers wrapped earlier follow a later change of mode.
    rejectReplica();
    return handler(...args);
  };
