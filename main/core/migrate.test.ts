/*
 * Runs the migration against a real database and data folder, both set up anew for each test. The
 * marker of a finished migration lies in that folder, so removing it afterwards lets the next test
 * start as not migrated. Results are read from the `nodes` table and from the messages in today's
 * log.
 */
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { database } from './database';
import { dataPath } from './files';
import { logger } from './logger';
import { isMigrated, migrate } from './migrate';

vi.mock('electron', () => import('../../test/electron-stub'));

const legacyFile = dataPath('node', 'nodes.json');
beforeEach(async () => {
  mkdirSync(dataPath('node'), { recursive: true });
  logger.init();
  await database.init();
});
afterEach(() => {
  database.close();
  rmSync(dataPath(), { recursive: true });
});

const logged = () => logger.getList().map(({ content }) => content);

test('carries the nodes of an earlier version over once', () => {
  const node = { remark: '东京', type: '1', address: '10.0.0.5:3008', updatedAt: '2024-01-01T00:00:00.000Z' };
  writeFileSync(
    legacyFile,
    JSON.stringify([
      { id: 5, ...node },
      { id: 7, type: 2 },
    ]),
  );
  migrate.run();
  // Deleting a node between the runs shows that the second one does nothing: a repeated import
  // would bring node 7 back or fail on the existing id 5.
  database.delete('nodes', 7);
  migrate.run();
  expect(database.findAll('nodes')).toEqual([{ id: 5, ...node, version: '2.0.0' }]);
  expect(logged()).toEqual(['成功迁移 2 条节点数据']);
});

test.each([undefined, '{"id":1}', '[]', 'damaged'])('finds nothing to carry over in %j', (content) => {
  if (content !== undefined) writeFileSync(legacyFile, content);
  migrate.run();
  migrate.run();
  expect(logged()).toEqual(['未发现旧版数据，跳过迁移']);
});

test('tries again when the old list cannot be read or taken in', () => {
  // A folder in the file's place makes reading fail with EISDIR. Only ENOENT counts as having no
  // old list, so the error gets out and no marker is written.
  mkdirSync(legacyFile);
  expect(() => migrate.run()).toThrow('EISDIR');
  rmSync(legacyFile, { recursive: true });
  // The second row repeats id 1, and the whole batch must be undone with it, or the corrected list
  // below would clash with a leftover row.
  writeFileSync(legacyFile, '[{"id":1},{"id":1}]');
  expect(() => migrate.run()).toThrow('UNIQUE');
  expect([isMigrated(), database.findAll('nodes')]).toEqual([false, []]);
  writeFileSync(legacyFile, '[{"id":1}]');
  migrate.run();
  expect([isMigrated(), database.findAll('nodes').length]).toEqual([true, 1]);
});
