import { sync, type SyncStatus } from '@bridge/sync';
import { getCertExpiry } from '../certificate/expiry';
import { identityStatus } from '../certificate/replica-identity';
import { messageOf, tellWindows } from '../core/ipc';
import { logger } from '../core/logger';
import { getMode, isPrimaryMode } from '../core/sync-mode';
import { running } from './running';
import { getKeypair, getReplicaData, getSettings, getState, getSyncCert } from './store';

function syncCertRemainingHours(): number | null {
  const record = isPrimaryMode() ? getSyncCert() : null;
  if (!record) return null;
  try {
    return getCertExpiry(record.cert).remainingHours;
  } catch {
    return null;
  }
}

export function getStatus(): SyncStatus {
  const {
    seq = 0,
    lastResult = null,
    lastError = '',
    lastUploadAt = null,
    lastFetchedAt = null,
  } = getState();
  const settings = getSettings();
  const keypair = getKeypair();
  const replica = getReplicaData();
  return {
    mode: getMode(),
    phase: running.uploading ? 'uploading' : running.fetching ? 'fetching' : 'idle',
    primary: {
      configured: Boolean(settings && keypair),
      settings,
      keyId: keypair?.keyId ?? null,
      keypairCreatedAt: keypair?.createdAt ?? null,
      certRemainingHours: syncCertRemainingHours(),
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

export function broadcast(): void {
  try {
    tellWindows(sync.syncOnStatusChanged, getStatus());
  } catch (error) {
    logger.error('多端协同', `状态广播失败: ${messageOf(error)}`);
  }
}
