/*
 * Runs downloads against a local node and a small HTTP server, and checks the saved files, the
 * final state of the task and the progress events sent to the window. The `finished` helper starts
 * a download with a fake window and waits until the last event reports an end. The tests share one
 * node and one download folder, so they use different names or compare the folder before and
 * after.
 */
import { createHash, randomBytes } from 'node:crypto';
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { basename, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { app, shell, type WebContents } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { TaskProgressEvent } from '@bridge/task';
import { startFleet } from '../../test/peers/fleet/in-process';
import { taskManager } from '../task/manager';
import { downloadExternal } from './external';
import { downloadNodeFile } from './node-file';
import { downloadNodeDir } from './node-folder';
import { openFile } from './open';

vi.mock('electron', () => import('../../test/electron-stub'));

let fleet: Awaited<ReturnType<typeof startFleet>>;
let node: Awaited<ReturnType<typeof fleet.startNode>>;
beforeAll(async () => {
  fleet = await startFleet();
  node = await fleet.startNode(1);
});
afterAll(() => fleet.stop());

const downloads = () => readdirSync(app.getPath('downloads'));

/** Starts a download as a window does and answers its task and what the window was told, once it has ended. */
async function finished<Options>(
  download: (page: WebContents, options: Options) => string,
  options: Options,
  told: TaskProgressEvent[] = [],
) {
  // The fake window has just the two members that are needed here. A caller may pass its own
  // `told` array to watch events while the download still runs.
  const send = (_channel: string, progress: TaskProgressEvent) => told.push(progress);
  const task = taskManager.getTask(download({ send, isDestroyed: () => false } as never, options))!;
  // Waits for the window to hear of the end; only then is the task copied, so the copy shows its
  // final state.
  await expect.poll(() => told.at(-1)?.status).toMatch(/completed|failed|cancelled/);
  return { ...task, told };
}

const fileAt = (name: string) =>
  `/file/download?path=${encodeURIComponent('/')}&name=${encodeURIComponent(name)}&type=file`;

test('a file of a node arrives whole, and its window hears how far it is', async () => {
  // Large enough to arrive in many pieces, and random so that a lost or swapped piece changes the
  // digest.
  const content = randomBytes(40 * 1024 * 1024);
  writeFileSync(join(node.root, '备份 1.tar'), content);
  const began = Date.now();
  const { status, data, told } = await finished(downloadNodeFile, {
    nodeId: '1',
    path: fileAt('备份 1.tar'),
  });
  const tenths = (Date.now() - began) / 100;
  expect(status).toBe('completed');
  const savePath = data.savePath as string;
  expect(basename(savePath)).toBe('备份 1.tar');
  const digest = (bytes: Buffer) => createHash('sha256').update(bytes).digest('hex');
  expect(digest(readFileSync(savePath))).toBe(digest(content));
  // Allows about one event per tenth of a second, plus a few for start and end. One event per
  // piece would go far beyond that.
  expect(told.length).toBeLessThan(tenths + 3);
  expect(told.at(-1)).toMatchObject({ status, progress: 100, savePath });
  expect(told.slice(0, -1).every((event) => event.status === 'running' && !event.savePath)).toBe(true);

  await openFile(savePath);
  // Never downloaded, so it must not be opened; the expected calls list the saved file alone.
  await openFile('/etc/passwd');
  expect(vi.mocked(shell.openPath).mock.calls).toEqual([[savePath]]);
});

test('a download that does not end well leaves nothing behind', async () => {
  writeFileSync(join(node.root, 'large.bin'), Buffer.alloc(8 * 1024 * 1024));
  const options = { nodeId: '1', path: fileAt('large.bin'), filename: 'large.bin' };
  const before = downloads();

  // The connection breaks off in the middle of the file.
  node.faults.set('/file/download', { cut: true });
  expect(await finished(downloadNodeFile, options)).toMatchObject({
    status: 'failed',
    message: expect.stringMatching(/^连接中断/),
  });
  // The tags of an HTML error page must not show up in the message.
  node.faults.set('/file/download', { refuse: '<h1>磁盘</h1> 故障', status: 503 });
  expect((await finished(downloadNodeFile, options)).message).toMatch(/^下载失败 \(HTTP 503\): .*磁盘 故障/);
  node.faults.clear();

  node.answer('GET /endless', ({ response }) => {
    response.writeHead(200).write('begun');
    // Never settles, so the reply stays open after its first bytes until the task is cancelled.
    return new Promise(() => {});
  });
  const told: TaskProgressEvent[] = [];
  const cancelled = finished(downloadNodeFile, { nodeId: '1', path: '/endless' }, told);
  // Cancelling has to wait until the partial file exists, or the test would not show that it is
  // removed.
  await expect.poll(downloads).toContain('endless');
  await expect.poll(() => told).toHaveLength(1);
  taskManager.cancelTask(told[0]!.taskId);
  const { status } = await cancelled;
  // The reply gives no length, so progress is -1 and the message counts what has arrived; five
  // bytes round to 0.00 MB.
  expect([status, told[0]!.progress, told[0]!.message]).toEqual(['cancelled', -1, '已下载 0.00 MB']);
  expect(downloads()).toEqual(before);
});

// The first row ends at a status error, whose text is cut to 100 characters. In the second the
// name takes 300 bytes in UTF-8, too long for common file systems, although it has just 100
// characters.
test.each([
  [503, 'report.txt', /^下载失败 \(HTTP 503\): (故障){50}$/],
  [200, '名'.repeat(100), /^文件名过长/],
])('a download that fails on an endless reply of status %i hangs up', async (status, filename, reason) => {
  let closed = false;
  node.answer('GET /flood', async ({ response }) => {
    const body = new Readable({ read: () => body.push('<p>故障</p>'.repeat(1000)) });
    // The pipeline rejects once the other side closes the connection, which is the sign that the
    // download hung up.
    await pipeline(body, response.writeHead(status)).catch(() => (closed = true));
  });
  const { message } = await finished(downloadNodeFile, { nodeId: '1', path: '/flood', filename });
  expect(message).toMatch(reason);
  await expect.poll(() => closed).toBe(true);
});

test('a folder of a node arrives with everything in it', async () => {
  for (const folder of ['site/css', 'site/empty', 'other'])
    mkdirSync(join(node.root, folder), { recursive: true });
  for (const file of ['site/v1..2.txt', 'site/css/a & b.css', 'other/x'])
    writeFileSync(join(node.root, file), file);
  // "说明" in GBK, as an archive from Windows leaves it behind.
  const damaged = Buffer.from([0xcb, 0xb5, 0xc3, 0xf7]);
  // The path is a Buffer because Node encodes a string as UTF-8, and these bytes are not valid
  // UTF-8.
  writeFileSync(Buffer.concat([Buffer.from(join(node.root, 'site/')), damaged]), '');
  const { status, data, message } = await finished(downloadNodeDir, { nodeId: '1', path: '/site' });
  expect([status, message]).toEqual(['completed', '下载完成，已跳过 1 项']);
  const saved = data.savePath as string;
  // The empty folder is not created, and 'other' lies outside the requested one. The two dots in
  // 'v1..2.txt' are harmless, as they are not a path segment of their own.
  expect(readdirSync(saved, { recursive: true }).toSorted()).toEqual([
    'css',
    join('css', 'a & b.css'),
    'v1..2.txt',
  ]);
  expect(readFileSync(join(saved, 'css', 'a & b.css'), 'utf8')).toBe('site/css/a & b.css');
});

test.each([
  ['../../x', '检测到路径遍历攻击'],
  ['a/../b', '文件路径不能包含 ..'],
])('a node that names a file %s is not obeyed', async (name, message) => {
  node.answer('GET /file-list', () => ({ success: true, data: [{ name: 'good' }, { name }] }));
  // The length of the name gives each row a folder of its own: 'evil-7' and 'evil-6'.
  const { status, ...task } = await finished(downloadNodeDir, { nodeId: '1', path: `/evil-${name.length}` });
  expect([status, task.message]).toEqual(['failed', message]);
  // The acceptable file 'good' is not left there either, so one bad name stops the whole folder.
  expect(readdirSync(join(app.getPath('downloads'), `evil-${name.length}`))).toEqual([]);
});

test('a folder that lists itself runs into the limit', async () => {
  const itself = { name: 'loop', type: 'directory', relativePath: '/loop' };
  // Each listing names 100 folders that list the same again, so without a limit the walk would
  // never end.
  node.answer('GET /file-list', () => ({ success: true, data: Array(100).fill(itself) }));
  const { message } = await finished(downloadNodeDir, { nodeId: '1', path: '/loop' });
  expect(message).toBe('文件数量超过上限 10000，请缩小下载范围');
});

test('an address from outside is followed five times', async () => {
  // Many servers refuse a client without a name, and write an address as plain text.
  const server = createServer(({ url, headers }, response) => {
    // The digit says how many redirects are left: /第5 leads through 4, 3, 2 and 1 to 0, which
    // delivers the file.
    const left = Number(/^\/第(\d)$/.exec(decodeURI(url!))?.[1]);
    // Node writes header text as Latin-1, so this puts the raw UTF-8 bytes of the address on the
    // wire.
    const next = Buffer.from(`/第${left - 1}`).toString('latin1');
    if (!headers['user-agent']?.startsWith('Kivoran/')) response.writeHead(403).end();
    else if (left) response.writeHead(302, { location: next }).end();
    else if (left !== 0) response.writeHead(404).end();
    else response.writeHead(200).end('#!');
  });
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve));
  const { port } = server.address() as { port: number };
  const { data } = await finished(downloadExternal, { url: `http://127.0.0.1:${port}/第5` });
  // The name comes from the address asked for, not from /第0, where the redirects end.
  expect(data.savePath).toBe(join(app.getPath('downloads'), '第5'));
  expect(readFileSync(data.savePath as string, 'utf8')).toBe('#!');
  // Six redirects are one too many, so the last 302 is reported as the failure.
  const { message } = await finished(downloadExternal, { url: `http://127.0.0.1:${port}/第6` });
  expect(message).toBe('下载失败 (HTTP 302)');
  server.close();

  // Bad options throw at once, before there is a task, so an empty object will do as the window.
  const refused = (options: unknown) => () => downloadExternal({} as never, options);
  expect(refused({ url: 'ftp://host/file' })).toThrow('仅支持 http 和 https 协议');
  expect(refused({ url: 'file' })).toThrow('url 格式无效');
  expect(refused({ url: 'http://host', filename: 'x'.repeat(256) })).toThrow('不能超过 255 个字符');
});
