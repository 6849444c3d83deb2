/*
 * Checks renaming in case alone against a fake folder whose lookups ignore case while its listing
 * keeps the exact spelling.
 */
import { expect, test, vi } from 'vitest';
import type { SftpChannel } from './channel';
import { renameEntry } from './entries';

vi.mock('electron', () => import('../../test/electron-stub'));

/** A folder of a server that finds every name in any case. */
const folderOf = (...names: string[]) => ({
  lstat: async (path: string) => {
    if (!names.some((name) => `/${name}`.toLowerCase() === path.toLowerCase()))
      throw new Error('No such file');
  },
  readdir: async () => names.map((filename) => ({ filename })),
  replace: vi.fn(async () => {}),
});

test('a name can change in case alone, unless that is the name of another', async () => {
  const folder = folderOf('Readme');
  const rename = (sftp: object) => renameEntry(sftp as SftpChannel, '/Readme', '/README');
  await rename(folder);
  expect(folder.replace).toHaveBeenCalledWith('/Readme', '/README');
  // Here the listing holds README as an entry of its own, so replacing it would lose another file.
  await expect(rename(folderOf('Readme', 'README'))).rejects.toThrow('同名文件或文件夹已存在');
});
