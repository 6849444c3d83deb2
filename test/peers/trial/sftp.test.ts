/*
 * Tests the trial's SFTP server through the application's own SFTP requests and connection code.
 * One server and one credential serve all tests, and the tests share its folder, so each has to
 * leave it empty for the next. The first test follows files through a full round trip, the second
 * watches for rejections after early disconnects, and the third tries to get out of the folder.
 */
import { randomBytes } from 'node:crypto';
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { database } from '../../../main/core/database';
import { withSftp } from '../../../main/sftp/connection';
import { registerSftpIpc } from '../../../main/sftp/requests';
import { request } from '../../request';
import {
  addCredential,
  AWKWARD_FILES,
  completeTask,
  downloads,
  emptyDownloads,
  expectFiles,
  folderWith,
  MEGABYTE,
} from '../../transfers';
import { plant } from '../../trees';
import { startSftp } from './sftp';

// Vitest hoists this above the imports, so the main-process modules load with the stub in place of
// Electron.
vi.mock('electron', () => import('../../electron-stub'));

let server: Awaited<ReturnType<typeof startSftp>>;
let credentialId: number;

beforeAll(async () => {
  [server] = await Promise.all([startSftp(), database.init()]);
  // Needs both the initialised database and the server's port, hence the wait before it.
  credentialId = addCredential('ssh-sftp', server.config);
  registerSftpIpc();
});
afterAll(() => server.stop());
beforeEach(emptyDownloads);

const namesIn = async (path: string) =>
  (await request('sftpList', { credentialId, path })).items.map(({ name }) => name);
const upload = (localPath: string, remotePath: string) => ({
  credentialId,
  items: [{ localPath, remotePath }],
});

test('everything in the folder can be uploaded, renamed, fetched and deleted', async () => {
  // The odd size leaves a remainder for any even piece size, so a transfer has to handle a short
  // last piece.
  const files = { ...AWKWARD_FILES, large: randomBytes(12 * MEGABYTE + 1) };
  await completeTask('sftpUpload', upload(folderWith(files), '/new'));
  expectFiles(join(server.files, 'new'), files);
  const rename = (newPath: string) => request('sftpRename', { credentialId, oldPath: '/new', newPath });
  // The server itself would replace the empty folder.
  await request('sftpMkdir', { credentialId, path: '/taken' });
  // The refusal therefore has to come from the application, before the server sees the rename.
  await expect(rename('/taken')).rejects.toThrow('重命名失败: 同名文件或文件夹已存在');
  await rename('/renamed');
  expect(await namesIn('/')).toEqual(['renamed', 'taken']);
  // The server lists `..` in subfolders, and the download and deletion below must not follow it
  // upwards.
  expect(await namesIn('/renamed')).toContain('..');

  await completeTask('sftpDownloadDir', { credentialId, remotePath: '/renamed' });
  expectFiles(join(downloads, 'renamed'), files);
  for (const path of ['/renamed', '/taken']) await completeTask('sftpDelete', { credentialId, path });
  expect(await namesIn('/')).toEqual([]);
});

test('a console that leaves before the last reply does not end the server', async () => {
  // A late reply fails outside any awaited call, so it can be noticed only as an unhandled
  // rejection of the process, where the server runs too.
  const failures: unknown[] = [];
  const note = (failure: unknown) => void failures.push(failure);
  process.on('unhandledRejection', note);
  onTestFinished(() => void process.off('unhandledRejection', note));
  plant(server.files, { 'trial.txt': 'trial' });
  // Whether a reply comes too late depends on timing, so the preview is repeated to make that
  // likelier.
  for (let preview = 0; preview < 20; preview++)
    await request('sftpPreview', { credentialId, remotePath: '/trial.txt' });
  await completeTask('sftpDelete', { credentialId, path: '/trial.txt' });
  expect(failures).toEqual([]);
});

test('neither dots nor links lead out of the folder', async () => {
  const outside = folderWith({ 'own.txt': 'own' });
  plant(server.files, { 'inside/trial.txt': '' });
  // The dangling link points to a file that does not exist; following it while writing would
  // create `new.txt` outside.
  const links = { folder: outside, file: join(outside, 'own.txt'), dangling: join(outside, 'new.txt') };
  for (const [name, target] of Object.entries(links)) symlinkSync(target, join(server.files, name));

  await withSftp(credentialId, async (sftp) => {
    // Three ways out: through a link, by dots from the root, and by dots from a subfolder.
    for (const folder of ['/folder', `/../../..${outside}`, `/inside/../../../..${outside}`]) {
      const own = `${folder}/own.txt`;
      await expect(sftp.readdir(folder), folder).rejects.toThrow();
      await expect(sftp.stat(own), folder).rejects.toThrow();
      await expect(sftp.openToRead(own), folder).rejects.toThrow();
      await expect(sftp.openToWrite(own), folder).rejects.toThrow();
      await expect(sftp.unlink(own), folder).rejects.toThrow();
      await expect(sftp.mkdir(`${folder}/made`), folder).rejects.toThrow();
      await expect(sftp.rename(own, '/taken'), folder).rejects.toThrow();
      // Renaming is tried in both directions, since either path could lead outside.
      await expect(sftp.rename('/inside/trial.txt', `${folder}/trial.txt`), folder).rejects.toThrow();
    }
    await expect(sftp.openToRead('/file')).rejects.toThrow();
    for (const link of ['/file', '/dangling']) await expect(sftp.openToWrite(link), link).rejects.toThrow();
    await expect(sftp.rename('/', '/inside/root')).rejects.toThrow();
  });

  // Deletion has to remove the links themselves; following `/folder` would empty the outside
  // folder, which the last line checks.
  for (const name of await namesIn('/')) await completeTask('sftpDelete', { credentialId, path: `/${name}` });
  await withSftp(credentialId, (sftp) => expect(sftp.rmdir('/')).rejects.toThrow());
  expect(await namesIn('/')).toEqual([]);
  expectFiles(outside, { 'own.txt': 'own' });
});
