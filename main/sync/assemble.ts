/*
 * Gathers into one payload what a primary publishes: the certificates, the node table, the L2
 * settings and the storage login. The settings come first, since they name the credential and the
 * certificate's days. A failure at any step rejects the whole, so no partial payload comes out.
 */
import type { NodeRecord } from '@bridge/node';
import type { SyncSettings } from '@bridge/sync';
import { ensureCA } from '../certificate/authority';
import { database } from '../core/database';
import { openCredential } from '../credential/open';
import { readL2Config } from '../l2/settings';
import { ensureSyncCert } from './certificate';
import { buildPayload, isStorageType, type StorageCredential, type SyncPayload } from './payload';
import { getSettings } from './store';

/** Read afresh each time, so that a changed credential reaches the replicas with the next upload. */
export function snapshotCredential({ credentialId }: SyncSettings): StorageCredential {
  const { type, config } = openCredential(credentialId, null, {
    missing: '同步凭据不存在（可能已被删除），请到多端协同设置中重新选择',
    disabled: '同步凭据已被禁用，请到云资源凭证管理中启用',
    invalidConfig: '同步凭据配置无效',
  });
  if (!isStorageType(type)) throw new Error('同步凭据类型必须为 S3 或 WebDAV');
  return { type, config };
}

/** Everything that replicas need, as it is now. */
export async function assemblePayload(seq: number): Promise<SyncPayload> {
  const settings = getSettings();
  if (!settings) throw new Error('主端同步设置未配置');
  const { ca } = await ensureCA();
  // Hands back the stored certificate while its authority, days and remaining time still fit, so
  // repeated calls don't issue a new one each time.
  const { cert, key } = await ensureSyncCert(ca, settings.validityDays);
  return buildPayload({
    seq,
    caCert: ca.cert,
    syncCert: cert,
    syncKey: key,
    nodes: database.findAll<NodeRecord>('nodes'),
    l2: readL2Config(),
    cloudCredential: snapshotCredential(settings),
  });
}
