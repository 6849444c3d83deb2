/*
 * Tests `Database` on a real file in a data folder that is removed after each test. The common
 * rule is that memory and file agree: what a call accepted is found by a second `Database` that
 * reads the file, and what it refused is found in neither. Failures are provoked from outside, by
 * blocking the temporary file, by rewriting the database file behind the program's back, or by
 * replacing functions of `node:fs`. Each test calls `init` itself, since some prepare the file
 * first.
 */
import fs, {
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { Database } from './database';
import { dataPath } from './files';

vi.mock('electron', () => import('../../test/electron-stub'));

const file = dataPath('kvr.db');
let database: Database;
beforeEach(() => {
  database = new Database();
});
afterEach(() => {
  database.close();
  rmSync(dataPath(), { recursive: true, force: true });
});

const node = (id: number, remark = '') => ({ id, remark, type: '1', address: `10.0.0.${id}:3008` });

/** What a start after a crash would find. */
async function onDisk<T>(read: (database: Database) => T): Promise<T> {
  // A second instance shares no memory with the one under test, so it sees only what was saved.
  const other = new Database();
  await other.init();
  try {
    return read(other);
  } finally {
    // Closes the engine itself and bypasses `Database.close()`, as a crash would.
    other.db!.close();
  }
}

/** Makes every write of the file fail until the returned function is called. */
function fillDisk(): () => void {
  // A directory takes the name of the temporary file that this process writes first, so the write
  // fails with EISDIR. The name must match the one `Database` builds.
  const obstacle = `${file}.${process.pid}.tmp`;
  mkdirSync(obstacle);
  return () => rmSync(obstacle, { recursive: true });
}

function withFullDisk(work: () => void): void {
  const makeRoom = fillDisk();
  try {
    expect(work).toThrow('EISDIR');
  } finally {
    // Room is made even when the expectation fails, so that later steps do not meet the obstacle.
    makeRoom();
  }
}

test('whatever was answered is on disk', async () => {
  mkdirSync(dataPath());
  // Only the first name has a plain number where the process id goes; the other two are not
  // leftovers of a save and must survive.
  for (const name of ['kvr.db.123.tmp', 'kvr.db.12a.tmp', 'kvr.db.tmp']) writeFileSync(dataPath(name), '');
  await database.init();
  expect(readdirSync(dataPath()).toSorted()).toEqual(['kvr.db', 'kvr.db.12a.tmp', 'kvr.db.tmp']);

  database.batchInsert('nodes', [node(2), node(1)]);
  // The quote would end a statement that was pieced together from text; here it must come back as
  // an ordinary remark.
  database.update('nodes', 1, { remark: "'; DROP TABLE nodes; --" });
  database.delete('nodes', 2);
  // Deleting an id that does not exist passes quietly.
  database.delete('nodes', 99);
  database.setConfig('sync:mode', 'primary');
  // A second value under the same key replaces the first, leaving one row.
  database.setConfig('sync:mode', 'replica');
  const found = await onDisk((other) => ({
    nodes: other.findAll('nodes'),
    config: other.findAll('config'),
    none: other.getConfig('never set'),
  }));
  expect(found.nodes).toEqual([{ ...node(1, "'; DROP TABLE nodes; --"), updatedAt: '', version: '' }]);
  expect(found.config).toEqual([{ key: 'sync:mode', value: 'replica' }]);
  expect(found.none).toBeNull();
});

test('a batch happens whole or not at all, in memory and on disk', async () => {
  await database.init();
  database.insert('nodes', node(1));
  const written = statSync(file).mtimeMs;
  // The valid node 2 comes first, so its absence afterwards shows that the insert was undone, not
  // merely never reached.
  expect(() => database.batchInsert('nodes', [node(2), node(1)])).toThrow('UNIQUE constraint failed');
  expect(database.findAll('nodes')).toHaveLength(1);
  // An unchanged time shows that the failed batch did not write the file at all.
  expect(statSync(file).mtimeMs).toBe(written);

  withFullDisk(() => database.batchInsert('nodes', [node(2), node(3)]));
  expect(database.findAll('nodes')).toHaveLength(1);
  for (const change of [
    () => database.insert('nodes', node(3)),
    () => database.delete('nodes', 1),
    () => database.setConfig('sync:mode', 'primary'),
  ])
    withFullDisk(change);
  expect([database.findAll('nodes').length, database.getConfig('sync:mode')]).toEqual([1, null]);
  // Raw SQL through `runBatch` is undone too, so node 1 is still there for the next save.
  withFullDisk(() => database.runBatch((engine) => engine.run('DELETE FROM nodes')));
  database.insert('nodes', node(4));
  // A failed change still lingering in memory would reach the disk with this later save. Only 1
  // and 4 may appear, not 2 or 3.
  expect(await onDisk((other) => other.findAll('nodes').map(({ id }) => id))).toEqual([1, 4]);
});

test('a disk that is full from the start on hides no record', async () => {
  // Another instance puts a record on disk before the one under test starts.
  await onDisk((other) => other.insert('nodes', node(1)));

  const makeRoom = fillDisk();
  await expect(database.init()).rejects.toThrow('EISDIR');
  // Two attempts, because the first failure must not leave a state in which the second seems to
  // succeed.
  for (let attempt = 0; attempt < 2; attempt++)
    expect(() => database.insert('nodes', node(2))).toThrow('EISDIR');
  // The start was rejected, yet the record already on disk can be read.
  expect(database.findAll('nodes')).toMatchObject([node(1)]);

  makeRoom();
  // Writing works again without another `init`.
  database.insert('nodes', node(3));
  expect(await onDisk((other) => other.findAll('nodes').map(({ id }) => id))).toEqual([1, 3]);
});

test('a file that somebody else has written since is left alone, and no record goes out of sight', async () => {
  await database.init();
  database.insert('nodes', node(1));
  const backup = readFileSync(file);
  database.insert('nodes', node(2));
  const newest = readFileSync(file);

  // An older copy now lies under the running program; saving over it would silently discard what
  // somebody restored.
  writeFileSync(file, backup);
  expect(() => database.insert('nodes', node(3))).toThrow('数据库文件已被其他程序改动');
  expect(database.findAll('nodes')).toMatchObject([node(1), node(2)]);
  // The refused save leaves no temporary file behind.
  expect(readdirSync(dataPath())).toEqual(['kvr.db']);

  // Writing resumes once the file holds what this instance last saved, or once there is no file at
  // all.
  for (const putRight of [() => writeFileSync(file, newest), () => rmSync(file)]) {
    putRight();
    database.setConfig('key', 'value');
  }
  // Closing must respect a foreign file just as a write does.
  writeFileSync(file, backup);
  database.close();
  expect(readFileSync(file).equals(backup)).toBe(true);
});

/** Fails so many attempts to open or rename the database, as a virus scanner or a backup does on Windows. */
function holdFile(call: 'renameSync' | 'readFileSync', attempts: number): void {
  const free = fs[call] as (path: unknown, ...rest: unknown[]) => unknown;
  const letGo = (work: typeof free) => {
    Object.assign(fs, { [call]: work });
    // Carries the replaced function over to modules that import it from `node:fs` by name.
    syncBuiltinESMExports();
  };
  letGo((path, ...rest) => {
    // Calls for other files pass through and use up no attempt. With 3 attempts, three calls throw
    // and the fourth goes through. The prefix also covers the temporary file, whose name begins
    // with the database's.
    if (!String(path).startsWith(file) || attempts-- <= 0) return free(path, ...rest);
    const [code, action] = call === 'renameSync' ? ['EPERM', 'rename'] : ['EBUSY', 'open'];
    throw Object.assign(new Error(`${code}: not now, ${action} '${String(path)}'`), { code });
  });
  // The real function comes back even if the test fails.
  onTestFinished(() => letGo(free));
}

test('a file that another program holds for a moment is saved all the same', async () => {
  await database.init();
  holdFile('renameSync', 3);
  database.insert('nodes', node(1));
  expect(await onDisk((other) => other.findAll('nodes'))).toHaveLength(1);
});

test('one that stays held is said to be so, and the change leaves nothing behind', async () => {
  await database.init();
  holdFile('renameSync', Infinity);
  expect(() => database.insert('nodes', node(2))).toThrow('文件正被其他程序占用');
  // The insert had already succeeded in memory, so an empty list means it was taken back.
  expect(database.findAll('nodes')).toEqual([]);
});

test('a start waits a moment for a file that is held, and says so of one that stays held', async () => {
  await onDisk((other) => other.insert('nodes', node(1)));
  holdFile('readFileSync', 3);
  await database.init();
  expect(database.findAll('nodes')).toHaveLength(1);
  // Closed so that the same instance can start again, this time with a file that is never
  // released.
  database.close();

  holdFile('readFileSync', Infinity);
  await expect(database.init()).rejects.toThrow('文件正被其他程序占用');
});

test.runIf(process.platform === 'linux')(
  'a write that fails leaves no copy beside the database',
  async () => {
    await database.init();
    // `/dev/full` can be opened but fails on writing, so unlike with a blocking directory the
    // error comes after the temporary file is open.
    symlinkSync('/dev/full', `${file}.${process.pid}.tmp`);
    expect(() => database.batchInsert('nodes', [node(1)])).toThrow('ENOSPC');
    // The link in the temporary file's place must be gone as well.
    expect(readdirSync(dataPath())).toEqual(['kvr.db']);
  },
);

test.each<[string, (image: Buffer) => Buffer]>([
  ['no database', () => Buffer.from('but perhaps somebody can save it')],
  ['empty', () => Buffer.alloc(0)],
  ['cut off', (image) => image.subarray(0, image.length / 2)],
  ['damaged in one table', (image) => image.fill(0xff, image.length - 4096)],
])('a file that is %s is named and never replaced', async (_, damage) => {
  await database.init();
  // 99 remarks of 200 characters come to about 20 KB, so overwriting the last 4096 bytes spoils
  // only a part of the file and leaves its beginning intact.
  database.batchInsert(
    'nodes',
    Array.from({ length: 99 }, (_node, index) => node(index + 1, 'x'.repeat(200))),
  );
  database.close();
  const damaged = damage(readFileSync(file));
  writeFileSync(file, damaged);

  await expect(database.init()).rejects.toThrow(file);
  // After the failed start, reads and writes are refused with the file's path, instead of working
  // on an empty database.
  expect(() => database.findAll('nodes')).toThrow(`数据库 ${file} 无法读取：文件`);
  expect(() => database.setConfig('key', 'value')).toThrow(file);
  // Even a batch that does nothing is refused.
  expect(() => database.runBatch(() => {})).toThrow(file);
  database.close();
  // Neither the refused calls nor closing may change a byte, so whatever can be recovered is still
  // there.
  expect(readFileSync(file).equals(damaged)).toBe(true);
});
