/*
 * Puts together the status that windows show, from the stored sync data and from what `running`
 * says is going on, and sends it to them. Both roles are filled in whatever the mode is, and
 * number, result and error come from the one stored state. Stored data that cannot be read count
 * as absent, so a status still results.
 */
import { sync, type SyncStatus } from '@bridge/sync';
import { getCertExpiry } from '../certificate/expiry';
import { identityStatus } from '../certificate/replica-identity';
import { messageOf, tellWindows } from '../core/ipc';
import { logger } from '../core/logger';
import { getMode, isPrimaryMode } from '../core/sync-mode';
import { running } from './running';
import { getKeypair, getReplicaData, getSettings, getState, getSyncCert } from './store';

/** What does not open must not hide the mode. */
function orNull<Value>(read: () => Value): Value | null {
  try {
    return read();
  } catch {
    return null;
  }
}

/**
 * Null without a stored certificate, as `record` itself is then the result.
 */
function syncCertRemainingHours(): number | null {
  const record = getSyncCert();
  return record && getCertExpiry(record.cert).remainingHours;
}

export function getStatus(): SyncStatus {
  // The defaults serve two cases: members not yet noted, and a state that does not open.
  const {
    seq = 0,
    lastResult = null,
    lastError = '',
    lastUploadAt = null,
    lastFetchedAt = null,
  } = orNull(getState) ?? {};
  const settings = orNull(getSettings);
  const keypair = orNull(getKeypair);
  const replica = orNull(getReplicaData);
  return {
    mode: getMode(),
    phase: running.uploading ? 'uploading' : running.fetching ? 'fetching' : 'idle',
    primary: {
      configured: Boolean(settings && keypair),
      settings,
      keyId: keypair?.keyId ?? null,
      keypairCreatedAt: keypair?.createdAt ?? null,
      certRemainingHours: isPrimaryMode() ? orNull(syncCertRemainingHours) : null,
      seq,
      lastUploadAt,
      lastResult,
      lastError,
    },
    replica: {
      imported: Boolean(replica),
      keyId: replica?.keyId ?? null,
      cloudPath: replica?.cloud?.path ?? null,
      ...identityStatus(),
      seq,
      lastFetchedAt,
      lastResult,
      lastError,
      caChangedPending: Boolean(running.heldBack),
    },
  };
}

/**
 * A failure is logged and not passed on, so callers need not guard against it.
 */
export function broadcast(): void {
  try {
    tellWindows(sync.syncOnStatusChanged, getStatus());
  } catch (error) {
    logger.error('多端协同', `状态广播失败: ${messageOf(error)}`);
  }
}
