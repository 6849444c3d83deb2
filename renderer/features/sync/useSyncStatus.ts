import { shallowRef } from 'vue';
import type { SyncStatus } from '@bridge/sync';

/** One copy for the whole window. */
const status = shallowRef<SyncStatus | null>(null);
let started = false;

function follow(): void {
  started = true;
  api.syncOnStatusChanged((now) => (status.value = now));
  // A change that overtakes the answer knows better; without an answer the next change fills in.
  api.syncStatus().then(
    (first) => (status.value ??= first),
    () => {},
  );
}

/** Whether this desktop is a primary or a replica, and how its sync is doing. */
export function useSyncStatus() {
  if (!started) follow();
  return { status };
}
