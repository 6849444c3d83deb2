import { execFileSync } from 'node:child_process';
import fs, { fstatSync, promises, readFileSync, writeFileSync, type PathLike } from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { expect, onTestFinished, test, vi } from 'vitest';
import { appendLine, dataPath, writeFileAtomic, writeFileAtomicSync } from './files';

vi.mock('electron', () => import('../../test/electron-stub'));

/** A disk that keeps a new name only once the folder is synced. `cutPower` takes back what it has not kept. */
function startDisk({ syncsFolders = true } = {}) {
  const before = new Map<string, Buffer>();
  const { renameSync, fsyncSync } = fs;
  const { rename } = promises;
  onTestFinished(() => {
    Object.assign(fs, { renameSync, fsyncSync });
    Object.assign(promises, { rename });
    syncBuiltinESMExports();
  });

  const remember = (path: PathLike) => before.set(String(path), readFileSync(path));
  fs.renameSync = (from, to) => {
    remember(to);
    renameSync(from, to);
  };
  promises.rename = (from, to) => {
    remember(to);
    return rename(from, to);
  };
  fs.fsyncSync = (file) => {
    fsyncSync(file);
    if (!fstatSync(file).isDirectory()) return;
    if (!syncsFolders) throw new Error('EINVAL: invalid argument, fsync');
    before.clear();
  };
  syncBuiltinESMExports();
  return { cutPower: () => before.forEach((content, path) => writeFileSync(path, content)) };
}

const WRITERS = [writeFileAtomic, writeFileAtomicSync];

test.skipIf(process.platform === 'win32').each(WRITERS)(
  'what %o has replaced outlasts a power cut',
  async (write) => {
    const path = dataPath('settings.json');
    await writeFileAtomic(path, 'old');
    const disk = startDisk();
    await write(path, Buffer.from('new'));
    disk.cutPower();
    expect(readFileSync(path, 'utf8')).toBe('new');
  },
);

test.each(WRITERS)('%o replaces a file also on a drive that syncs no folders', async (write) => {
  const path = dataPath('settings.json');
  await writeFileAtomic(path, 'old');
  startDisk({ syncsFolders: false });
  await write(path, Buffer.from('new'));
  expect(readFileSync(path, 'utf8')).toBe('new');
});

/** Leaves room for so many bytes in each file of this process, as on a disk that is almost full. */
function limitFiles(bytes: number | 'unlimited'): void {
  execFileSync('prlimit', ['--pid', String(process.pid), `--fsize=${bytes}:`]);
}

test.runIf(process.platform === 'linux')('a line for which a disk has no room leaves no part of it', () => {
  const path = dataPath('lines');
  appendLine(path, 'first');
  limitFiles(10);
  try {
    expect(() => appendLine(path, 'second')).toThrow();
  } finally {
    limitFiles('unlimited');
  }
  expect(readFileSync(path, 'utf8')).toBe('first\n');
});
