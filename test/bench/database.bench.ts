/*
 * Measures a small configuration write while the database already holds many larger rows. The rows
 * go in before the clock starts, so the figure is the mean of 50 `setConfig` calls alone.
 */
import { vi } from 'vitest';
import { ms } from './figure';

vi.mock('electron', () => import('../electron-stub'));

export const name = '数据库写入';

export async function run() {
  const { database } = await import('../../main/core/database');
  await database.init();
  const now = new Date().toISOString();
  const many = (count: number, row: (id: number) => Record<string, string | number>) =>
    Array.from({ length: count }, (_, index) => row(index + 1));
  database.batchInsert(
    'nodes',
    many(500, (id) => ({ id, type: '1', address: `10.0.0.${id % 250}:3008`, remark: `节点 ${id}` })),
  );
  database.batchInsert(
    'credentials',
    many(200, (id) => ({
      name: `凭证 ${id}`,
      type: 'ssh',
      config: 'x'.repeat(2000),
      createdAt: now,
      updatedAt: now,
    })),
  );
  database.batchInsert(
    'certificates',
    many(100, (id) => ({
      name: `证书 ${id}`,
      pem: 'x'.repeat(6000),
      key: 'x'.repeat(1700),
      expiresAt: now,
      createdAt: now,
      updatedAt: now,
    })),
  );
  // The long texts now come to about 1.2 million characters: 200 × 2000 in credentials and 100 ×
  // 7700 in certificates.
  const began = performance.now();
  const writes = 50;
  for (let write = 0; write < writes; write++) database.setConfig('bench', String(write));
  const each = (performance.now() - began) / writes;
  database.close();
  return { '一次写入（500 节点、200 凭证、100 证书）': ms(each, { atMost: 20 }) };
}
