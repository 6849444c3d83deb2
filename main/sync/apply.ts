import { node } from '@bridge/node';
import type { SyncApplied } from '@bridge/sync';
import { installIdentity } from '../certificate/replica-identity';
import { database } from '../core/database';
import { tellWindows } from '../core/ipc';
import { logger } from '../core/logger';
import { clearL2Config, setL2Config } from '../l2/settings';
import type { SyncPayload } from './payload';
import { getReplicaData, setReplicaData, setState } from './store';

/**
 * Passwords of services are kept by node id. In another fleet the same id may be another server, unless it has the same
 * address; within one fleet the server may only have moved.
 */
const FORGET_PASSWORDS = `DELETE FROM service_credentials
  WHERE nodeId = ?1 AND NOT EXISTS (SELECT 1 FROM nodes WHERE id = ?1 AND address = ?2)`;

function replaceNodes(nodes: SyncPayload['nodes'], otherFleet: boolean): void {
  database.runBatch((engine) => {
    if (otherFleet) for (const { id, address } of nodes) engine.run(FORGET_PASSWORDS, [id, address]);
    engine.run('DELETE FROM nodes');
    const insert = engine.prepare(
      'INSERT INTO nodes (id, type, address, remark, version, updatedAt) VALUES (?, ?, ?, ?, ?, ?)',
    );
    try {
      for (const { id, type, address, remark, version, updatedAt } of nodes)
        insert.run([id, type, address, remark, version, updatedAt]);
    } finally {
      insert.free();
    }
  });
}

/** Takes over what the primary has published: its nodes, its L2 master, and the identity that they accept. */
export async function applyPayload(payload: SyncPayload, { otherFleet = false } = {}): Promise<SyncApplied> {
  const { seq, createdAt, nodes, l2, caCert, syncCert, syncKey, caFp, cloudCredential } = payload;
  // First, because it may still be refused, and then nothing else has changed.
  await (l2 ? setL2Config(l2) : clearL2Config());
  replaceNodes(nodes, otherFleet);
  tellWindows(node.nodeOnChanged);
  installIdentity({ caCert, syncCert, syncKey });
  const replica = getReplicaData();
  if (replica)
    setReplicaData({
      ...replica,
      caCert,
      syncCert,
      syncKey,
      cloud: { ...replica.cloud, ...cloudCredential },
    });
  setState({
    seq,
    latest: { seq, createdAt },
    lastFetchedAt: new Date().toISOString(),
    lastResult: 'ok',
    lastError: '',
    caFp,
  });
  logger.info('多端协同', `已应用云端数据 seq=${seq} 节点数=${nodes.length}`);
  return { result: 'ok', seq, nodes: nodes.length };
}
