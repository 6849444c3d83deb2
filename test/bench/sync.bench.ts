/*
 * Times 500 nodes going from a primary to a replica through an S3 peer, with one database playing
 * both parts. The nodes are seeded first, then the primary is enabled, its bundle exported and the
 * upload timed. After that sync is disabled, the bundle imported as a replica, and the fetch
 * timed.
 */
import { vi } from 'vitest';
import { startS3 } from '../peers/s3';
import { ms } from './figure';

vi.mock('electron', () => import('../electron-stub'));

export const name = '多端协同';

const NODES = 500;

async function timed(work: () => Promise<unknown>) {
  const began = performance.now();
  await work();
  return ms(performance.now() - began, { atMost: 2000 });
}

/** One desktop plays both parts, one after the other. */
export async function run() {
  const { database } = await import('../../main/core/database');
  const { create } = await import('../../main/credential/store');
  const engine = await import('../../main/sync/modes');
  const { parseBundle } = await import('../../main/sync/bundle');
  const { uploadNow } = await import('../../main/sync/upload');
  const { fetchNow } = await import('../../main/sync/fetch');

  const storage = await startS3();
  await database.init();
  const nodes = Array.from({ length: NODES }, (_, index) => ({
    id: index + 1,
    type: '1',
    address: `10.0.${index >> 8}.${index & 255}:3008`,
    remark: `节点 ${index}`,
  }));
  database.batchInsert('nodes', nodes);
  const config = JSON.stringify(storage.config);
  const { id: credentialId } = create({ name: '中转', type: 's3', config, enabled: 1 });
  await engine.enablePrimary({ credentialId, path: 'kvr-sync/master.dat' });
  // Taken while the primary role is still on, and outside both timings.
  const bundle = await parseBundle(await engine.buildExportBundle('correct horse'), 'correct horse');

  const upload = await timed(() => uploadNow());
  await engine.disableSync({});
  await engine.importReplicaBundle(bundle, { confirmReplace: true });
  const apply = await timed(() => fetchNow());
  database.close();
  await storage.stop();
  return { [`主端上传 ${NODES} 个节点`]: upload, [`副本端拉取并应用 ${NODES} 个节点`]: apply };
}
