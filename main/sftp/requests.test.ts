/*
 * Drives the SFTP handlers from request to result, mostly against a real sshd and real folders on
 * the same machine. One server, its credential and the database are set up once and shared; a test
 * that needs other conditions makes its own credential, which then hides the shared one. Relays
 * between client and server cut or silence a connection, and scripted servers give answers that a
 * real one can hardly be brought to give. Many tests end by polling the number of open connections
 * down to 0, since a connection may close shortly after its result arrives.
 */
import { execFileSync } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { EventEmitter, once } from 'node:events';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { open } from 'node:fs/promises';
import { join } from 'node:path';
import type { WebContents } from 'electron';
import ssh, { type Attributes, type Connection, type SFTPWrapper } from 'ssh2';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startRelay } from '../../test/peers/relay';
import { startSshServer } from '../../test/peers/ssh-server';
import { startSshd, type SshdOptions } from '../../test/peers/sshd';
import { request, requestFrom } from '../../test/request';
import {
  addCredential,
  AWKWARD_FILES,
  completeTask,
  downloads,
  emptyDownloads,
  expectFiles,
  folderWith,
  MEGABYTE,
  runTask,
  startTask,
} from '../../test/transfers';
import { database } from '../core/database';
import { knownHostsPath } from '../ssh/known-hosts';
import { registerSftpIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));
// With spy, the real functions stay in place, and a test can still replace a single call of open.
vi.mock('node:fs/promises', { spy: true });

let server: Awaited<ReturnType<typeof startSshd>>;
let credentialId: number;

// credentialWith reads server.config, so it has to wait until the server has started. The database
// is ready by then as well.
beforeAll(async () => {
  [server] = await Promise.all([startSshd(), database.init()]);
  credentialId = credentialWith({});
  registerSftpIpc();
});
afterAll(() => server.stop());
// Some tests demand that the downloads folder is empty, so nothing may be left from the test
// before.
beforeEach(emptyDownloads);
// The system gives a port again, and then to a server with another key.
beforeEach(() => rmSync(knownHostsPath(), { force: true }));

/**
 * The change is spread last and so wins over the server's own settings: { port: 1 } keeps host and
 * login but leads to another port.
 */
const credentialWith = (change: object) => addCredential('ssh-sftp', { ...server.config, ...change });
const uploadOf = (localPath: string, remotePath: string) => ({
  credentialId,
  items: [{ localPath, remotePath }],
});

/**
 * Has to be called while a test runs, because onTestFinished ties the server's life to that test.
 * The server stops even if an expectation fails.
 */
async function otherServer(options: SshdOptions) {
  const other = await startSshd(options);
  onTestFinished(other.stop);
  return addCredential('ssh', other.config);
}

/**
 * Puts a relay in front of the shared server, so that a test can count connections or disturb them
 * without touching the server that the other tests use.
 */
async function throughRelay() {
  const relay = await startRelay(server.config.port);
  onTestFinished(relay.stop);
  return { relay, credentialId: credentialWith({ port: relay.port }) };
}

/**
 * Takes over just the named timers; the others go on in real time. The real ones return when the
 * test ends, also after a failure, so the next test does not start with a clock that stands still.
 */
function fakeTimers(...toFake: ('setTimeout' | 'clearTimeout' | 'setInterval' | 'clearInterval')[]): void {
  vi.useFakeTimers({ toFake });
  onTestFinished(() => void vi.useRealTimers());
}

test('a tree comes back byte for byte, with what its links point to', async () => {
  const local = folderWith(AWKWARD_FILES);
  mkdirSync(join(local, 'empty'));
  // This link leads out of the tree to a real folder, so its content is expected as linked/far.
  // The two links below, one back to the top of the tree and one to nothing, must add no files.
  symlinkSync(folderWith({ far: 'away' }), join(local, 'linked'));
  symlinkSync(local, join(local, '子目录/circle'));
  symlinkSync('/nowhere', join(local, 'dangling'));
  // A file already lies in the target folder. If its name were written over without cutting the
  // file to its new length, the end of the old text would remain.
  const remotePath = folderWith({ '说明 #1 100%.txt': 'a longer text that is replaced' });
  const files = { ...AWKWARD_FILES, 'linked/far': 'away' };

  const { log } = await completeTask('sftpUpload', uploadOf(local, remotePath));
  expect(log).toContain('共 4 个子目录, 5 个文件');
  expectFiles(remotePath, files);
  const { savePath } = await completeTask('sftpDownloadDir', { credentialId, remotePath });
  expectFiles(savePath!, files);
  // The map of expected files has no entry for a folder without files, so this one is looked at
  // separately.
  expect(readdirSync(join(savePath!, 'empty'))).toEqual([]);
});

test('a folder download fetches links to files and passes over what is no file', async () => {
  const remotePath = folderWith({ file: 'x' });
  symlinkSync('file', join(remotePath, 'toFile'));
  symlinkSync('.', join(remotePath, 'toFolder'));
  symlinkSync('nothing', join(remotePath, 'dangling'));
  // Reading a pipe that nobody writes to would block, so it has to be recognised by its type and
  // not by trying to read it.
  execFileSync('mkfifo', [join(remotePath, 'pipe')]);
  const { savePath, log, message } = await runTask('sftpDownloadDir', { credentialId, remotePath });
  expectFiles(savePath!, { file: 'x', toFile: 'x' });
  expect(log).toContain(`已跳过（不是普通文件）: ${remotePath}/pipe`);
  // The three are toFolder, dangling and pipe, while toFile arrives as an ordinary file. The
  // task's message and the last line of its log must be the same text.
  expect([message, log.at(-1)]).toEqual(Array(2).fill('下载完成，已跳过 3 项'));
});

// 10,001 entries are one more than the limit of 10,000. That the downloads folder stays empty
// shows that the entries are counted before the first local file or folder is made.
test('a folder with too many entries is refused before anything is written', async () => {
  const remotePath = folderWith(
    Object.fromEntries(Array.from({ length: 10_001 }, (_, index) => [index, ''])),
  );
  const { message } = await runTask('sftpDownloadDir', { credentialId, remotePath });
  expect(message).toBe('文件数量超过上限 10000，请缩小下载范围');
  expect(readdirSync(downloads)).toEqual([]);
});

test.each([
  ['two channels', []],
  ['a server that allows one', ['MaxSessions 1']],
])('a large file goes both ways over %s', async (_, settings) => {
  const credentialId = await otherServer({ settings });
  // Far above the 8 MiB at which a second channel is tried. With MaxSessions 1 the server refuses
  // that channel, and the download has to finish on the first. The odd byte at the end makes the
  // last piece a short one.
  const large = randomBytes(40 * MEGABYTE + 1);
  const remotePath = join(folderWith(), 'large');
  const upload = uploadOf(join(folderWith({ large }), 'large'), remotePath);
  const { log } = await completeTask('sftpUpload', { ...upload, credentialId });
  // Fewer lines than megabytes: progress is logged now and then, not for each piece.
  expect(log.length).toBeLessThan(40);
  expect(log.slice(-4)).toEqual([
    '正在上传: large  40.00 / 40.00 MB',
    '上传完成',
    '已上传: large (1/1)',
    '批量上传完成',
  ]);
  expect((await completeTask('sftpDownload', { credentialId, remotePath })).name).toBe('下载 large');
  expectFiles(downloads, { large });
});

// Files in /proc report a size of 0. The reader then asks for one full piece at a time, starting
// at position 0, and stops at the first that comes back short.
test('a file that reports no size is read to its end', async () => {
  await completeTask('sftpDownload', { credentialId, remotePath: '/proc/filesystems' });
  expectFiles(downloads, { filesystems: readFileSync('/proc/filesystems') });
});

test('the files of a task share one login', async () => {
  const files = { a: 'a', b: '', 'folder/c': 'c' };
  const [local, remote] = [folderWith(files), folderWith()];
  const items = ['a', 'b', 'folder'].map((name) => ({
    localPath: join(local, name),
    remotePath: join(remote, name),
  }));
  const { relay, credentialId } = await throughRelay();
  await completeTask('sftpUpload', { credentialId, items });
  expectFiles(remote, files);
  // Three items, one of them a folder, and still a single login. The poll after it makes sure that
  // the shared connection is closed once the task is over.
  expect(relay.accepted()).toBe(1);
  await expect.poll(relay.openConnections).toBe(0);
});

test.each(['connection', 'channel'])(
  'a file logs in anew where the %s has closed after the one before',
  async (closes) => {
    const { OK } = ssh.utils.sftp.STATUS_CODE;
    const ended = vi.fn();
    const { credentialId, openConnections } = await serverThat((sftp, client) => {
      // The same handle serves for each file, as this server stores nothing and merely confirms.
      sftp.on('OPEN', (id) => sftp.handle(id, Buffer.from('file')));
      sftp.on('WRITE', (id) => sftp.status(id, OK));
      // The file is confirmed first and the channel or the connection ended after that, so the
      // first upload succeeds and the loss falls between the two files.
      sftp.on('CLOSE', (id) => {
        sftp.status(id, OK);
        if (closes === 'channel') sftp.end();
        else client.end();
      });
      sftp.on('end', ended);
    });
    const { open: openFile } = await vi.importActual<{ open: typeof open }>('node:fs/promises');
    // Holds the second local file back until the server has seen its channel end. Without this the
    // second upload could begin on the old channel before the close arrives, and the test would
    // depend on timing.
    const openLater = async (...args: Parameters<typeof open>) => {
      await expect.poll(() => ended).toHaveBeenCalled();
      return openFile(...args);
    };
    // The first call goes straight to the real open and the second waits. The order of these two
    // calls matters, as each serves one call.
    vi.mocked(open).mockImplementationOnce(openFile).mockImplementationOnce(openLater);
    const local = folderWith({ a: 'a', b: 'b' });
    const items = ['a', 'b'].map((name) => ({ localPath: join(local, name), remotePath: `/${name}` }));
    await completeTask('sftpUpload', { credentialId, items });
    await expect.poll(openConnections).toBe(0);
  },
);

test('an upload that cannot read its file leaves the remote one alone', async () => {
  const remote = folderWith({ file: 'old' });
  // The local file fails to open. The old remote content survives only if the local file is opened
  // before the remote one is emptied.
  vi.mocked(open).mockRejectedValueOnce(new Error('EBUSY'));
  const outcome = await runTask(
    'sftpUpload',
    uploadOf(join(folderWith({ file: 'new' }), 'file'), join(remote, 'file')),
  );
  expect(outcome).toMatchObject({ status: 'failed', message: 'EBUSY' });
  expectFiles(remote, { file: 'old' });
});

test('a folder, or a link to one, is no file', async () => {
  const folder = folderWith();
  // The ending .txt gets the name past the preview's check of file types, so the refusal has to
  // come from what the link points to: the folder itself.
  const remotePath = join(folder, 'link.txt');
  symlinkSync('.', remotePath);
  const message = '该路径是文件夹，不是文件';
  await expect(request('sftpPreview', { credentialId, remotePath })).rejects.toThrow(message);
  expect(await runTask('sftpDownload', { credentialId, remotePath })).toMatchObject({ message });
  const upload = uploadOf(join(folderWith({ file: 'x' }), 'file'), folder);
  expect(await runTask('sftpUpload', upload)).toMatchObject({ message });
});

// /dev/full can be opened, but each write to it fails for lack of space. The error therefore comes
// with the reply to a write, not with the one to the open.
test('an upload to a full disk fails', async () => {
  const outcome = await runTask('sftpUpload', uploadOf(join(folderWith({ file: 'x' }), 'file'), '/dev/full'));
  expect(outcome).toMatchObject({ status: 'failed', message: '服务器未能写入，磁盘可能已满（Failure）' });
});

test('a server without room for another file or folder is said to be full', async () => {
  const { FAILURE, NO_SUCH_FILE } = ssh.utils.sftp.STATUS_CODE;
  // SFTP has no status of its own for a full disk in the version used here, just the general
  // FAILURE. STAT and LSTAT find nothing at the path, so an existing file cannot be the reason.
  const { credentialId } = await serverThat((sftp) => {
    const answer = (status: number) => (id: number) => sftp.status(id, status);
    sftp.on('OPEN', answer(FAILURE)).on('MKDIR', answer(FAILURE));
    sftp.on('STAT', answer(NO_SUCH_FILE)).on('LSTAT', answer(NO_SUCH_FILE));
  });
  const local = folderWith({ file: 'x' });
  // The folder fails at MKDIR and the file at OPEN; both must lead to the same message.
  for (const path of [local, join(local, 'file')])
    expect(await runTask('sftpUpload', { ...uploadOf(path, '/new'), credentialId })).toMatchObject({
      message: '服务器未能写入，磁盘可能已满（Failure）',
    });
});

test('the files of a folder wait for no reply that they can do without', async () => {
  const { OK, FAILURE, NO_SUCH_FILE, PERMISSION_DENIED } = ssh.utils.sftp.STATUS_CODE;
  const { credentialId } = await serverThat((sftp) => {
    const answer = (status: number) => (id: number) => sftp.status(id, status);
    let questions = 0;
    // Settles at the second LSTAT. OPEN is answered after that, so a client that finished one file
    // before it asked about the next would hang here.
    const bothAsked = new Promise<void>((resolve) => sftp.on('LSTAT', () => ++questions === 2 && resolve()));
    // MKDIR fails although the folder is there, and STAT then shows a directory (0o040755). The
    // upload has to take this as a folder that it can use.
    sftp.on('MKDIR', answer(FAILURE)).on('STAT', (id) => sftp.attrs(id, { mode: 0o040755 } as Attributes));
    sftp.on('LSTAT', answer(NO_SUCH_FILE)).on('REMOVE', answer(PERMISSION_DENIED));
    sftp.on('OPEN', (id) => void bothAsked.then(() => sftp.handle(id, Buffer.from('file'))));
    // A write is confirmed once a CLOSE has arrived. A client that waited for its writes before it
    // sent the CLOSE would wait without end.
    sftp.on('WRITE', (id) => void once(sftp, 'CLOSE').then(() => sftp.status(id, OK)));
    sftp.on('CLOSE', answer(OK));
  });
  await completeTask('sftpUpload', { ...uploadOf(folderWith({ a: 'a', b: 'b' }), '/folder'), credentialId });
});

type Step = 'open' | 'rename' | 'remove';

/** A server that keeps files in memory; `prevent` may refuse a step, or do something else at it. */
async function memoryServer(prevent: (step: Step, path: string, client: Connection) => boolean | void) {
  const { OK, FAILURE, NO_SUCH_FILE, PERMISSION_DENIED } = ssh.utils.sftp.STATUS_CODE;
  const files = new Map<string, string>();
  const { credentialId } = await serverThat((sftp, client) => {
    // Each name looks free, even one at which `prevent` later refuses the rename. This is how a
    // name gets taken between the question and the move.
    sftp.on('LSTAT', (id) => sftp.status(id, NO_SUCH_FILE));
    sftp.on('OPEN', (id, path) => {
      // `prevent` is asked before the map changes, so a refused step leaves no trace. If it
      // returns nothing the step is carried out, even when it has just ended the connection.
      if (prevent('open', path, client)) return sftp.status(id, FAILURE);
      files.set(path, '');
      // The path itself is the handle, which lets WRITE find its entry without a second table.
      sftp.handle(id, Buffer.from(path));
    });
    sftp.on('WRITE', (id, handle, _offset, text) => {
      // The offset is ignored and each write replaces the whole text, which is enough for the one
      // byte uploaded here.
      files.set(handle.toString(), text.toString());
      sftp.status(id, OK);
    });
    sftp.on('CLOSE', (id) => sftp.status(id, OK));
    sftp.on('RENAME', (id, from, to) => {
      if (prevent('rename', to, client)) return sftp.status(id, FAILURE);
      files.set(to, files.get(from)!);
      sftp.status(id, files.delete(from) ? OK : NO_SUCH_FILE);
    });
    sftp.on('REMOVE', (id, path) => {
      if (prevent('remove', path, client)) return sftp.status(id, PERMISSION_DENIED);
      sftp.status(id, files.delete(path) ? OK : NO_SUCH_FILE);
    });
  });
  const upload = uploadOf(join(folderWith({ file: 'x' }), 'file'), '/folder/new');
  return { files, upload: { ...upload, credentialId } };
}

// In the first case the file is written under a passing name, but the move to /folder/new is
// refused. In the second no other name can even be opened. Either way the content must end up
// under the final name, with no passing name beside it.
test.each<[string, (step: Step, path: string) => boolean]>([
  ['whose name is taken meanwhile', (step, path) => step === 'rename' && path === '/folder/new'],
  ['that may have no other name', (step, path) => step === 'open' && path !== '/folder/new'],
])('an uploaded file %s is written in place', async (_case, isRefused) => {
  const { files, upload } = await memoryServer(isRefused);
  await completeTask('sftpUpload', upload);
  expect([...files]).toEqual([['/folder/new', 'x']]);
});

test('a folder that only takes files is left with nothing else, also after one that allows more', async () => {
  // Under /drop/ files can be opened but neither renamed nor removed, so a passing name made there
  // would stay for good. What worked in /folder just before must not be taken to hold for /drop
  // too.
  const { files, upload } = await memoryServer((step, path) => step !== 'open' && path.startsWith('/drop/'));
  const items = ['/folder/new', '/drop/new'].map((remotePath) => ({ ...upload.items[0]!, remotePath }));
  await completeTask('sftpUpload', { ...upload, items });
  expect([...files.keys()]).toEqual(['/folder/new', '/drop/new']);
});

test.each<Step>(['open', 'rename'])('an upload cut off at its first %s leaves nothing', async (cutOff) => {
  const cut = vi.fn((client: Connection) => void client.end());
  const { files, upload } = await memoryServer((step, _path, client) => {
    // Cuts once, so that the later connection which clears up is spared. The step still takes
    // effect in the map: cut at the rename, the file already has its final name, and that entry
    // has to go as well.
    if (step === cutOff && !cut.mock.calls.length) cut(client);
  });
  expect((await runTask('sftpUpload', upload)).status).toBe('failed');
  expect(cut).toHaveBeenCalled();
  await expect.poll(() => [...files]).toEqual([]);
});

test('a new file is moved to its name, which programs that wait for files notice', async () => {
  const log = join(folderWith(), 'log');
  // -e sends the server's log to stderr, which the shell appends to a file, and -l INFO makes it
  // record renames. The log shows how the file got its name, which the finished folder could not.
  const credentialId = await otherServer({
    settings: [`ForceCommand /usr/lib/openssh/sftp-server -e -l INFO 2>>${log}`],
  });
  const upload = uploadOf(join(folderWith({ file: 'x' }), 'file'), join(folderWith(), 'new'));
  await completeTask('sftpUpload', { ...upload, credentialId });
  expect(readFileSync(log, 'utf8')).toMatch(/posix-rename old ".*" new ".*\/new"/);
});

test('an account that may only upload is left with nothing else', async () => {
  // -P lists requests that the server refuses. With remove among them, a file left under a passing
  // name could not be cleared away.
  const credentialId = await otherServer({ settings: ['ForceCommand internal-sftp -P remove,rename'] });
  const files = { a: 'a', b: 'b' };
  const remote = folderWith();
  await completeTask('sftpUpload', { ...uploadOf(folderWith(files), remote), credentialId });
  expectFiles(remote, files);
});

test('a name that is no UTF-8 is passed over, and never stands for another', async () => {
  const folder = folderWith({ a: 'a', 'genuine-\ufffd': 'b', 'twin-\ufffd': 'c' });
  // The path is given as a Buffer because a string would be encoded as UTF-8 and could not carry
  // the lone byte.
  for (const name of ['twin-', 'only-'])
    writeFileSync(Buffer.concat([Buffer.from(`${folder}/${name}`), Buffer.from([0xff])]), 'lost');
  const { savePath, message, log } = await runTask('sftpDownloadDir', { credentialId, remotePath: folder });
  expectFiles(savePath!, { a: 'a', 'genuine-\ufffd': 'b' });
  expect(message).toBe('下载完成，已跳过 3 项');
  expect(log).toContain(`已跳过（名称不是 UTF-8 编码）: ${folder}/only-\ufffd`);

  for (const name of ['twin-\ufffd', 'only-\ufffd']) {
    const path = `${folder}/${name}`;
    const refused = expect.stringContaining(`名称不是 UTF-8 编码，请通过 SSH 终端处理: ${path}`);
    // Both `path` and `remotePath` are given, as the deletion reads the one and the downloads read
    // the other.
    for (const task of ['sftpDelete', 'sftpDownload', 'sftpDownloadDir'] as const)
      expect(await runTask(task, { credentialId, path, remotePath: path })).toMatchObject({
        message: refused,
      });
    const rename = request('sftpRename', { credentialId, oldPath: path, newPath: `${folder}/new` });
    await expect(rename).rejects.toMatchObject({ message: refused });
  }
  // The server lists a folder in no fixed order, so either name may be the one that stops the
  // deletion.
  expect((await runTask('sftpDelete', { credentialId, path: folder })).message).toMatch(
    /: .*\/(twin|only)-\ufffd$/,
  );
  await completeTask('sftpDelete', { credentialId, path: `${folder}/genuine-\ufffd` });
});

test('a folder is listed, made, renamed and previewed in', async () => {
  const path = folderWith({ 'b.txt': '内容', 'p.bmp': 'BM', 'z.log': Buffer.alloc(1.5 * MEGABYTE) });
  symlinkSync('.', join(path, 'c'));
  const { relay, credentialId } = await throughRelay();
  const mkdir = () => request('sftpMkdir', { credentialId, path: `${path}/x` });
  await mkdir();
  await expect(mkdir()).rejects.toThrow('创建目录失败: 同名文件或文件夹已存在');
  const rename = (newName: string) =>
    request('sftpRename', { credentialId, oldPath: `${path}/x`, newPath: `${path}/${newName}` });
  await expect(rename('b.txt')).rejects.toThrow('重命名失败: 同名文件或文件夹已存在');
  await rename('y');

  const { items } = await request('sftpList', { credentialId, path });
  // The folder y comes before the files. The link c points to a folder but is sorted among the
  // files, because a listing describes the link itself: 0o120777 is the mode of a link.
  expect(items.map(({ name }) => name)).toEqual(['..', '.', 'y', 'b.txt', 'c', 'p.bmp', 'z.log']);
  expect(items[4]).toMatchObject({ isDir: false, isLink: true, mode: 0o120777, mtime: expect.any(String) });
  await expect(request('sftpList', { credentialId, path: '/never' })).rejects.toThrow(
    '读取目录失败: 文件或文件夹不存在（No such file）',
  );

  const preview = (name: string) => request('sftpPreview', { credentialId, remotePath: `${path}/${name}` });
  // Size counts bytes, not characters: the two characters take three bytes each in UTF-8.
  expect(await preview('b.txt')).toMatchObject({ type: 'text', content: '内容', fileName: 'b.txt', size: 6 });
  expect(await preview('p.bmp')).toMatchObject({ dataUrl: 'data:application/octet-stream;base64,Qk0=' });
  await expect(preview('z.log')).rejects.toThrow('文件过大，无法预览 (当前 1.50 MB，上限 1 MB)');
  await expect(preview('.env')).rejects.toThrow('不支持预览此类型文件 ((未知))，仅支持文本和图片');
  // /dev/zero reports a size of 0 and has no end, so a check of the reported size would let it
  // through. The limit has to hold while the content is being read. The capital ending must still
  // count as text.
  symlinkSync('/dev/zero', join(path, 'endless.TXT'));
  await expect(preview('endless.TXT')).rejects.toThrow('文件过大，无法预览');
  await expect.poll(relay.openConnections).toBe(0);
});

test('a deletion never follows a link and never takes the root', async () => {
  const kept = folderWith({ file: '' });
  const folder = folderWith({ 'tree/a': '', 'tree/deep/b': '' });
  symlinkSync(kept, join(folder, 'tree/link'));
  symlinkSync(kept, join(folder, 'link'));
  // With a slash at the end, a path would normally lead through the link into its target. The path
  // has to be reduced to the link's own name first, so that the link goes and `kept` stays.
  await completeTask('sftpDelete', { credentialId, path: `${folder}/link/./` });
  const { log } = await completeTask('sftpDelete', { credentialId, path: `${folder}//tree` });
  expect(log.at(-1)).toBe(`删除完成: ${folder}/tree`);
  expect(readdirSync(folder)).toEqual([]);
  expect(existsSync(join(kept, 'file'))).toBe(true);

  // Nothing listens there, in case that the refusal should ever fail.
  const nowhere = { credentialId: credentialWith({ port: 1 }) };
  // '//.' is the root in another spelling and is refused within the task. A relative path is
  // refused by the request itself, before there is a task.
  expect((await runTask('sftpDelete', { ...nowhere, path: '//.' })).message).toBe('不能删除根目录');
  await expect(request('sftpDelete', { ...nowhere, path: 'tree' })).rejects.toThrow('path 必须为绝对路径');
});

test.each(['sftpUpload', 'sftpDownload'] as const)(
  '%s that breaks, falls silent or is cancelled ends with its connection',
  async (channel) => {
    const { relay, credentialId } = await throughRelay();
    const folder = folderWith({ large: Buffer.alloc(16 * MEGABYTE) });
    const remotePath = join(folder, 'large');
    // One set of arguments for both tasks: the upload reads `items`, the download reads
    // `remotePath`.
    const args = { ...uploadOf(remotePath, join(folder, 'copy')), remotePath, credentialId };
    // The fault is armed before the task starts and awaited before the task is handed back. It
    // strikes after 1 of 16 MB, so the transfer is certain to be unfinished at that point.
    async function strike(fault: 'cut' | 'silence') {
      const struck = relay.failAfter(MEGABYTE, fault);
      const transfer = await startTask(channel, args);
      await struck;
      return transfer;
    }
    // The rest of an upload is removed over a connection of its own, which the next fault must not strike.
    async function expectNoRest() {
      await expect.poll(() => readdirSync(folder)).toEqual(['large']);
      await expect.poll(relay.openConnections).toBe(0);
    }

    expect((await (await strike('cut')).ended).message).toMatch(/连接已断开|连接中断/);
    await expectNoRest();
    const cancelled = await strike('silence');
    cancelled.cancel();
    expect((await cancelled.ended).status).toBe('cancelled');
    await expectNoRest();
    // From here on, so that an interval set up by the next connection runs on the fake clock. One
    // that was started earlier would not move with it.
    fakeTimers('setInterval', 'clearInterval');
    const silent = await strike('silence');
    vi.advanceTimersByTime(60_000);
    expect((await silent.ended).message).toMatch(/^主机不再响应，连接已断开/);
    // A download that failed or was cancelled must leave no partial file behind.
    expectFiles(downloads, {});
    await expectNoRest();
  },
);

test('a host that does not answer is given up', async () => {
  const { relay, credentialId } = await throughRelay();
  // Before the request, because the timeout has to be set on the fake clock. Time is moved on only
  // after the relay has fallen silent, when the attempt is surely under way.
  fakeTimers('setTimeout', 'clearTimeout');
  const silent = relay.failAfter(0, 'silence');
  const listing = request('sftpList', { credentialId, path: '/' });
  await silent;
  vi.advanceTimersByTime(15_000);
  await expect(listing).rejects.toThrow(/^SSH 连接超时$/);
});

test('a page does not wait for ever for a reply', async () => {
  const remotePath = join(folderWith({ 'a.txt': Buffer.alloc(MEGABYTE) }), 'a.txt');
  const { relay, credentialId } = await throughRelay();
  fakeTimers('setTimeout', 'clearTimeout');
  // Half of the file gets through, so login and opening have succeeded and it is a read that
  // remains without an answer.
  const silent = relay.failAfter(MEGABYTE / 2, 'silence');
  const preview = request('sftpPreview', { credentialId, remotePath });
  await silent;
  vi.advanceTimersByTime(60_000);
  await expect(preview).rejects.toThrow('对方 60 秒没有响应');
});

/** A credential for a server that answers SFTP requests as told, and how many of its connections are open. */
async function serverThat(answers: (sftp: SFTPWrapper, client: Connection) => void) {
  let connections = 0;
  const { port, stop } = await startSshServer((client) => {
    connections++;
    // Counted on close, not on end, so 0 means that the connections are fully gone.
    client.on('close', () => connections--);
    client.on('authentication', (context) => context.accept());
    // The outer accept takes the session and the inner one the SFTP channel in it. `answers` runs
    // anew for each channel, so state kept inside it is not shared between channels.
    client.on('session', (accept) => accept().on('sftp', (accept) => answers(accept(), client)));
  });
  onTestFinished(stop);
  return { credentialId: credentialWith({ port }), openConnections: () => connections };
}

function endlessFolders(entriesAtOnce: number) {
  const names = Array.from({ length: entriesAtOnce }, (_, index) => ({
    filename: `file-${index}`,
    longname: '',
    attrs: {} as Attributes,
  }));
  return serverThat((sftp) => {
    sftp.on('OPENDIR', (id) => sftp.handle(id, Buffer.from('folder')));
    // A real server ends a listing with a status for end of file. This one sends the same names
    // again at each request, so the client has to stop by itself.
    sftp.on('READDIR', (id) => sftp.name(id, names));
  });
}

test('a folder without an end is given up', async () => {
  // At 1000 entries a reply, the limit of 200,000 is passed after about 200 replies.
  const { credentialId, openConnections } = await endlessFolders(1000);
  await expect(request('sftpList', { credentialId, path: '/' })).rejects.toThrow(
    '读取目录失败: 目录过大，条目超过 200000 个',
  );
  await expect.poll(openConnections).toBe(0);
});

test('a listing ends with the page that waits for it', async () => {
  // Replies without entries never bring the listing nearer to its limit, so nothing but the page
  // can end it.
  const { credentialId, openConnections } = await endlessFolders(0);
  const page = new EventEmitter() as WebContents;
  const listing = requestFrom(page, 'sftpList', { credentialId, path: '/' });
  // Waits for the connection, so that the page leaves while the listing is under way and not
  // before it has begun.
  await expect.poll(openConnections).toBe(1);
  page.emit('did-navigate');
  await expect(listing).rejects.toThrow('页面已关闭');
  await expect.poll(openConnections).toBe(0);
});

test('a host with another key, or without SFTP, is refused', async () => {
  // With MaxSessions 0 the login succeeds, and the host's key becomes known, but no session can be
  // opened for SFTP.
  const first = await startSshd({ settings: ['MaxSessions 0'] });
  const list = (credentialId: number) => request('sftpList', { credentialId, path: '/' });
  // The first server stops before the expectation settles, which frees its port for the second.
  // The same host and port then answer with another key.
  await expect(list(addCredential('ssh', first.config)).finally(first.stop)).rejects.toThrow(
    /^获取 SFTP 会话失败: /,
  );
  const replaced = await otherServer({ port: first.config.port });
  await expect(list(replaced)).rejects.toThrow(/^SSH 连接失败: 主机 .* 的密钥已改变/);
});

// The first two reach for the network and carry the prefix of a failed connection. The last two
// fail at the check of the credential: a port given as text is refused even if its digits are
// right, and a host of blanks counts as none.
test.each([
  [{ authMethod: 'password', password: 'wrong' }, 'SSH 连接失败: 用户名、密码或密钥不被接受'],
  [{ port: 1 }, 'SSH 连接失败: 连接被拒绝'],
  [{ port: '22' }, '凭证配置中 port 必须是 1-65535 之间的整数'],
  [{ host: ' ' }, '凭证配置缺少主机地址(host)'],
])('a listing with %o fails', async (change, message) => {
  await expect(request('sftpList', { credentialId: credentialWith(change), path: '/' })).rejects.toThrow(
    message,
  );
});
