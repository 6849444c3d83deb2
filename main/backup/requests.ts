/*
 * Answers the window's request to hand the S3 settings of a stored credential to a node. The
 * window names both by id; updateS3 checks the ids, opens the credential here and sends the
 * settings on, and the window gets back just the node's reply. On a replica the request is refused
 * before any of this.
 */
import { backup } from '@bridge/backup';
import type { TransportResult } from '@bridge/transport';
import { membersOf } from '../core/checks';
import { handle, logged } from '../core/ipc';
import { notOnReplica } from '../core/sync-mode';
import { validateCredentialId } from '../credential/checks';
import { openCredential } from '../credential/open';
import { checkNodeId } from '../transport/address';
import { toTransportResult } from '../transport/forward';
import { forwardRequest } from '../transport/request';

/**
 * Picks the fields by name, so anything else kept in the credential stays here. Missing ones
 * become '', and a forcePathStyle stored as 1 becomes true.
 */
function readS3Settings(credentialId: number) {
  const { config } = openCredential(credentialId, 's3', { wrongType: '凭证类型不是 s3' });
  return {
    endpoint: config.endpoint || '',
    region: config.region || '',
    accessKeyId: config.accessKeyId || '',
    secretAccessKey: config.secretAccessKey || '',
    bucket: config.bucket || '',
    forcePathStyle: Boolean(config.forcePathStyle),
  };
}

/** The main process sends this request so that the secret key never reaches a window. */
async function updateS3(target: unknown): Promise<TransportResult> {
  const given = membersOf(target);
  const nodeId = checkNodeId(given.nodeId);
  const credentialId = validateCredentialId(given.credentialId);
  const body = { credentialId, nodeId: String(nodeId), s3: readS3Settings(credentialId) };
  // Only the sending is logged on failure: a bad id or an unusable credential has thrown before
  // this point.
  const send = logged('备份', `更新被控 S3 配置失败 节点 ${nodeId}: `, async () =>
    toTransportResult(await forwardRequest(nodeId, { method: 'PUT', path: '/backup/s3', body })),
  );
  return send();
}

export function registerBackupIpc(): void {
  handle(backup.backupUpdateS3, notOnReplica(updateS3));
}
