/*
 * Drives the WebDAV requests through their registered handlers, against real servers, a TLS proxy,
 * a relay that breaks connections, and small scripted servers for answers the real ones do not
 * give. The servers, the proxy and one working login are set up once and shared; the downloads and
 * the files of `server` are emptied before each test. Short requests are checked by their result
 * or rejection, while uploads, downloads and deletions run as tasks whose outcome carries the
 * status and message. Many tests then look at the disk or at the requests that arrived, since a
 * right message alone would not show what was done.
 */
import { EventEmitter, once } from 'node:events';
import { chmodSync, existsSync, mkdirSync, readdirSync, rmdirSync, rmSync, truncateSync } from 'node:fs';
import { createServer, type RequestListener, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { basename, join } from 'node:path';
import { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import type { WebContents } from 'electron';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { allItems } from '@bridge/json';
import { startRelay } from '../../test/peers/relay';
import { startNginx, startTlsProxy, startWebdav } from '../../test/peers/webdav';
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
import { plant } from '../../test/trees';
import { database } from '../core/database';
import { trustSystemRoots } from '../core/trusted-roots';
import { registerWebdavIpc } from './requests';

// Vitest lifts this call above the imports, so the modules under test already get the stub when
// they load.
vi.mock('electron', () => import('../../test/electron-stub'));

let server: Awaited<ReturnType<typeof startWebdav>>;
let nginx: typeof server;
let proxy: Awaited<ReturnType<typeof startTlsProxy>>;
/**
 * The login for `server` at its root. Tests that need another address or password shadow it with
 * one of their own.
 */
let credentialId: number;

beforeAll(async () => {
  [server, nginx] = await Promise.all([startWebdav(), startNginx(), database.init()]);
  // Needs the addresses of both servers, so it cannot start along with them. Their order here is
  // the `place` that behindProxy takes.
  proxy = await startTlsProxy([server.config.url, nginx.config.url]);
  // Must be set before trustSystemRoots runs, or the proxy's certificate would not be among the
  // trusted ones.
  vi.stubEnv('SSL_CERT_FILE', proxy.caFile);
  await trustSystemRoots();
  credentialId = addCredential('webdav', server.config);
  registerWebdavIpc();
});
afterAll(() => Promise.all([server, nginx, proxy].map((peer) => peer.stop())));
// Only the folder of `server` is emptied. The cases on nginx share theirs, so each has to remove
// what it made, apart from the a.txt that the next one plants again.
beforeEach(() => {
  emptyDownloads();
  for (const name of readdirSync(server.files)) rmSync(join(server.files, name), { recursive: true });
});

/**
 * The change is spread last, so it replaces single fields of a login that otherwise works.
 */
const credentialWith = (change: object) => addCredential('webdav', { ...server.config, ...change });
/**
 * Only the address changes: 0 leads to Apache and 1 to nginx. The files stay those of the server
 * behind, so a test can check on the disk what it did through the proxy.
 */
const behindProxy = ({ config, files }: typeof server, place: number, path = '') => ({
  config: { ...config, url: proxy.urls[place]! + path },
  files,
});
const mkdir = (path: string, folderName: string) =>
  request('webdavMkdir', { credentialId, path, folderName });
/**
 * Far more than the one megabyte after which the relay fails, and enough that a refusal comes
 * while the body is still being sent.
 */
const largeFile = () => join(folderWith({ large: Buffer.alloc(64 * MEGABYTE) }), 'large');

/** The address of a server that answers as Apache cannot be made to. */
async function scripted(answer: RequestListener): Promise<string> {
  // Port 0 lets the system pick a free one, which is known only once the server listens.
  const peer = createServer(answer).listen(0, '127.0.0.1');
  await once(peer, 'listening');
  // close() alone would wait for open connections, and some of the scripted answers are never
  // finished.
  onTestFinished(() => peer.close().closeAllConnections());
  return `http://127.0.0.1:${(peer.address() as AddressInfo).port}`;
}

/** What a server says of a folder itself. */
const FOLDER = `<multistatus><response><propstat><prop><resourcetype><collection/></resourcetype></prop>
  <status>HTTP/1.1 200 OK</status></propstat></response></multistatus>`;

test('files come back byte for byte, below the path of the address', async () => {
  // Reduces the paths to bare names, as all files go into one folder, and takes the backslashes
  // out. A name made of backslashes has its own test below.
  const files = Object.fromEntries(
    Object.entries(AWKWARD_FILES).map(([path, content]) => [basename(path).replaceAll('\\', ''), content]),
  );
  const names = Object.keys(files);
  // Both folders are made through the login at the server's root, one after the other, because a
  // folder needs its parent and the upload needs its target.
  await mkdir('/', '共享');
  await mkdir('/共享', '我的 文件');
  // The address has a path and a trailing slash, while the upload's path has no leading one.
  // Joined, they must still give /共享/我的 文件.
  const credentialId = credentialWith({ url: `${server.config.url}/共享/` });
  const folder = folderWith(files);
  const items = names.map((name) => ({ localPath: join(folder, name) }));
  await completeTask('webdavUpload', { credentialId, path: '我的 文件', items });
  expectFiles(join(server.files, '共享/我的 文件'), files);

  // The same folder as in the upload, now with a slash at both ends. Both forms have to lead to
  // it.
  const { items: listed } = await request('webdavList', { credentialId, path: '/我的 文件/' });
  expect(listed.map(({ name }) => name).toSorted()).toEqual(names.toSorted());
  for (const name of names) {
    const outcome = await completeTask('webdavDownload', { credentialId, path: `/我的 文件/${name}` });
    expect(outcome).toMatchObject({ name, savePath: join(downloads, name) });
  }
  expectFiles(downloads, files);
});

// The servers are given as functions because this table is built while the file loads, before
// beforeAll has assigned them.
test.each([
  ['Apache', () => server],
  ['nginx', () => nginx],
  ['Apache behind a TLS proxy', () => behindProxy(server, 0)],
  ['nginx behind a TLS proxy', () => behindProxy(nginx, 1)],
  ['nginx below a path of a TLS proxy', () => behindProxy(nginx, 1, '/share')],
])('on %s, folders are made, listed first, renamed and deleted; nothing is replaced', async (_, serverOf) => {
  const { config, files } = serverOf();
  const credentialId = addCredential('webdav', config);
  const mkdir = (path: string, folderName: string) =>
    request('webdavMkdir', { credentialId, path, folderName });
  plant(files, { 'a.txt': 'abc' });
  // An empty path means the root, and the blanks around the new name are dropped.
  expect(await mkdir('', ' z ')).toEqual({ path: '/z' });
  for (const taken of ['z', 'a.txt'])
    await expect(mkdir('/', taken)).rejects.toThrow('创建文件夹失败：同名文件或文件夹已存在');
  const rename = (path: string, newName: string) => request('webdavRename', { credentialId, path, newName });
  // a.txt was planted above, so the new name is taken and the rename must be refused, not replace
  // the file.
  await expect(rename('/z', 'a.txt')).rejects.toThrow('重命名失败：目标名称已存在');
  await expect(rename('/never', 'b')).rejects.toThrow('重命名失败：资源不存在');
  expect(await rename('/z', '新')).toEqual({ from: '/z', to: '/新' });
  // Without a path the root is listed. By name alone a.txt would come before 新, so this order
  // shows that folders go first. The folder's time ends in .000Z because the server gives whole
  // seconds.
  expect(await request('webdavList', { credentialId })).toEqual({
    path: '/',
    items: [
      { name: '新', size: 0, isDir: true, mtime: expect.stringMatching(/\.000Z$/) },
      { name: 'a.txt', size: 3, isDir: false, mtime: expect.any(String) },
    ],
  });

  const { message } = await runTask('webdavDownload', { credentialId, path: '/新' });
  expect(message).toBe('获取文件信息失败：该路径不是文件');
  expect((await completeTask('webdavDelete', { credentialId, path: '/新' })).name).toBe('删除 新');
  // Read from the disk: the folder is gone and the file beside it is still there.
  expect(readdirSync(files)).toEqual(['a.txt']);
});

// The two numbers answer the first and the second MOVE. With 502 and 404 the first one gives the
// reason, as the 404 may only mean that the lost attempt had worked or the name is gone; with 400
// and 403 it is the second.
test.each([
  ['a dead upstream', [502, 502], '服务器出错（HTTP 502）'],
  ['a proxy that lost the first answer', [502, 404], '服务器出错（HTTP 502）'],
  ['a refusal behind a proxy', [400, 403], '没有权限执行该操作'],
])('a new name that fails because of %s says so', async (_, statuses, reason) => {
  // A copy, because shift() would otherwise empty the table's own row.
  const left = [...statuses];
  const url = await scripted((request, reply) => {
    if (request.method === 'MOVE') return reply.writeHead(left.shift()!).end();
    // Only /a exists, so the new name looks free and the rename gets as far as the MOVE.
    reply.writeHead(request.url === '/a' ? 207 : 404).end(FOLDER);
  });
  const renaming = request('webdavRename', {
    credentialId: credentialWith({ url }),
    path: '/a',
    newName: 'b',
  });
  await expect(renaming).rejects.toThrow(`重命名失败：${reason}`);
  // Nothing is left over, so MOVE was sent twice.
  expect(left).toEqual([]);
});

test('deleting a file named with backslashes leaves its folder alone', async () => {
  await mkdir('/', 'docs');
  // Four backslashes in the source make a name of two. Sent as slashes, they would leave the
  // address of docs itself, and `kept` would be deleted with it.
  plant(server.files, { 'docs/\\\\': '', 'docs/kept': '' });
  await completeTask('webdavDelete', { credentialId, path: '/docs/\\\\' });
  expectFiles(server.files, { 'docs/kept': '' });
});

test('a deletion that leaves something behind fails', async () => {
  await mkdir('/', 'docs');
  const locked = plant(join(server.files, 'docs/locked'), { file: '' });
  // Without write permission on its folder the file inside cannot be removed, so the server can
  // delete only a part.
  chmodSync(locked, 0o555);
  // Gives the permission back, or the clean-up before the next test would fail on the same folder.
  onTestFinished(() => chmodSync(locked, 0o755));
  const outcome = await runTask('webdavDelete', { credentialId, path: '/docs' });
  expect(outcome).toMatchObject({ status: 'failed', message: '删除失败：部分内容未能删除' });
});

test('a deletion follows no redirect', async () => {
  const asked: string[] = [];
  const url = await scripted((request, reply) => {
    asked.push(`${request.method} ${request.url}`);
    if (request.method === 'DELETE') return reply.writeHead(301, { location: '/' }).end();
    reply.writeHead(207).end(FOLDER);
  });
  const outcome = await runTask('webdavDelete', { credentialId: credentialWith({ url }), path: '/docs' });
  expect(outcome.message).toBe('删除失败：服务器已改用其他地址，请检查是否应为 https://（HTTP 301）');
  // A followed redirect would show up as a third request, aimed at the root. The slash after /docs
  // in the DELETE is there because the first answer called it a folder.
  expect(asked).toEqual(['PROPFIND /docs', 'DELETE /docs/']);
});

test('a refused upload says why, also while its body is on the way', async () => {
  mkdirSync(join(server.files, 'small'));
  // Set by chmod because the mode of a new folder is narrowed by the process's umask.
  chmodSync(join(server.files, 'small'), 0o777);
  const items = [{ localPath: largeFile() }];
  const upload = async (credentialId: number, path: string) =>
    (await runTask('webdavUpload', { credentialId, path, items })).message;
  // Sends the status at once, without reading the upload or ending the answer. Without
  // flushHeaders() Node would hold the headers back until there is a body or an end.
  const full = await scripted((_request, reply) => reply.writeHead(507).flushHeaders());

  expect(await upload(credentialId, '/small')).toMatch(/^上传失败：文件大小超过服务器限制/);
  expect(await upload(credentialId, '/never')).toBe('上传失败：目标已存在或父目录不存在');
  expect(await upload(credentialWith({ password: 'x' }), '/')).toBe('上传失败：认证失败，请检查用户名和密码');
  expect(await upload(credentialWith({ url: full }), '/')).toBe('上传失败：服务器存储空间不足');
});

test('an upload ends at a folder, or at a file that shrinks', async () => {
  const folder = folderWith({ first: '1' });
  // Items are sent in order, so the first is on the server before the folder is reached, and it
  // stays there after the task has failed.
  const items = [{ localPath: join(folder, 'first') }, { localPath: folder }];
  expect((await runTask('webdavUpload', { credentialId, items })).message).toBe('所选路径不是文件');
  expect(existsSync(join(server.files, 'first'))).toBe(true);

  const localPath = largeFile();
  // Cuts the file to nothing once the request has arrived and its upload has begun. resume() reads
  // the body away so that a full connection cannot hold it up. No answer is ever sent, so the
  // failure has to be noticed on the sending side.
  const url = await scripted((request) => {
    truncateSync(localPath);
    request.resume();
  });
  const { message } = await runTask('webdavUpload', {
    credentialId: credentialWith({ url }),
    items: [{ localPath }],
  });
  expect(message).toBe('上传失败：文件在上传期间变短了');
});

test.each([
  ['webdavUpload', '上传失败：'],
  ['webdavDownload', '下载失败：'],
] as const)('%s that breaks or is cancelled leaves no file and no connection', async (channel, failed) => {
  plant(server.files, { remote: Buffer.alloc(8 * MEGABYTE) });
  // Stands between the client and Apache, so that the connection can break while both ends are
  // sound.
  const relay = await startRelay(Number(new URL(server.config.url).port));
  onTestFinished(relay.stop);
  const args = {
    credentialId: credentialWith({ url: `http://127.0.0.1:${relay.port}` }),
    ...(channel === 'webdavUpload' ? { items: [{ localPath: largeFile() }] } : { path: '/remote' }),
  };
  void relay.failAfter(MEGABYTE, 'cut');
  expect((await runTask(channel, args)).message).toMatch(new RegExp(`^${failed}.*连接中断`));

  // Set up before the transfer starts and awaited afterwards, so the cancellation meets a transfer
  // that is stuck midway and not one still starting or already done.
  const silent = relay.failAfter(MEGABYTE, 'silence');
  const transfer = await startTask(channel, args);
  await silent;
  transfer.cancel();
  expect((await transfer.ended).status).toBe('cancelled');
  expectFiles(downloads, {});
  // Polled because the connections may close a moment after the task has ended.
  await expect.poll(relay.openConnections).toBe(0);
});

test('a download sends the password to no other origin; an unreadable date is none', async () => {
  // Answers with the login it was sent, or "nobody", so the downloaded file itself shows whether
  // the password came along. Another port is already another origin.
  const elsewhere = await scripted((request, reply) => reply.end(request.headers.authorization ?? 'nobody'));
  const url = await scripted((request, reply) => {
    if (request.method === 'GET') return reply.writeHead(302, { location: elsewhere }).end();
    const properties = '<prop><getlastmodified>昨天</getlastmodified></prop><status>HTTP/1.1 200 OK</status>';
    const entry = `<response><href>/a</href><propstat>${properties}</propstat></response>`;
    reply.writeHead(207).end(`<multistatus>${entry}</multistatus>`);
  });
  const credentialId = credentialWith({ url });
  await completeTask('webdavDownload', { credentialId, path: '/a' });
  expectFiles(downloads, { a: 'nobody' });
  expect((await request('webdavList', { credentialId })).items).toMatchObject([{ name: 'a', mtime: null }]);
});

/** Some servers say of what type a value is. */
const PROPERTIES = `<propstat><prop><getcontentlength b:dt="int">7</getcontentlength>
  <getlastmodified b:dt="dateTime.rfc1123">Sun, 27 Dec 2026 11:00:00 GMT</getlastmodified></prop></propstat>`;
/**
 * The name has to be percent-encoded already. The outer elements have a prefix and the inner ones
 * have none, so a listing is read with both.
 */
const entryOf = (name: string) => `<d:response><d:href>/${name}</d:href>${PROPERTIES}</d:response>`;

/** A listing that is sent compressed, as some servers do. */
const listingServer = (entries: () => Iterable<string>, onCut = () => {}) =>
  scripted((_request, reply) => {
    reply.writeHead(207, { 'Content-Encoding': 'gzip' });
    // A generator is read only as fast as the connection takes it, so even an endless listing
    // needs little memory here.
    const xml = function* () {
      yield '<?xml version="1.0"?><d:multistatus xmlns:d="DAV:">';
      yield* entries();
      yield '</d:multistatus>';
    };
    // pipeline() rejects when the client closes the connection before the end, so onCut runs for a
    // listing that was given up but not for one sent whole.
    pipeline(Readable.from(xml()), createGzip(), reply).catch(onCut);
  });

test('a large folder is listed whole and in order', async () => {
  // The numbers run from 10000 to 19999, all of five digits, so their order as text is also their
  // order as numbers.
  const names = Array.from({ length: 10_000 }, (_, index) => `照片 ${10_000 + index}`);
  const url = await listingServer(function* () {
    yield '<d:response><d:href>/</d:href><d:propstat><d:prop><d:resourcetype><d:collection/>';
    yield '</d:resourcetype></d:prop></d:propstat></d:response>';
    // Sent backwards, so the expected order can only come from sorting.
    yield names.toReversed().map(encodeURIComponent).map(entryOf).join('');
  });
  const listing = await request('webdavList', { credentialId: credentialWith({ url }) });
  expect(allItems(listing).map(({ name }) => name)).toEqual(names);
});

// Each row meets another limit. Whole entries are taken out as they come, so their count is
// reached first: 200 pieces of 1000 make 200000, at 64 characters each about 13 million, far below
// the size limit. Text without an entry stays in the buffer and passes the quarter megabyte for a
// single entry with its first piece.
test.each([
  [
    'entries',
    '读取目录失败：目录过大，条目超过 200000 个',
    '<response><href>/a</href><propstat><prop/></propstat></response>'.repeat(1000),
  ],
  ['text', '读取目录失败：应答过大', 'x'.repeat(MEGABYTE)],
])('a listing with %s without an end is given up', async (_, message, piece) => {
  let isCut = false;
  const endless = function* () {
    for (;;) yield piece;
  };
  const url = await listingServer(endless, () => (isCut = true));
  await expect(request('webdavList', { credentialId: credentialWith({ url }) })).rejects.toThrow(message);
  // The client must also hang up, not just stop reading, and the server learns of that a little
  // later.
  await expect.poll(() => isCut).toBe(true);
});

test('a name that cannot be decoded is listed as it came, and hides no other entry', async () => {
  // Built from bytes because a string would be written as UTF-8, and 0xb2 cannot begin a character
  // there.
  const folder = Buffer.concat([Buffer.from(`${server.files}/`), Buffer.from([0xb2, 0xe2, 0xca, 0xd4])]);
  mkdirSync(folder);
  // Removed here by its bytes: the clean-up between tests reads names as strings, which cannot
  // hold this one, and would not find the folder again.
  onTestFinished(() => rmdirSync(folder));
  plant(server.files, { 测试: '' });
  const { items } = await request('webdavList', { credentialId });
  expect(items.map(({ name, isUnreachable }) => [name, isUnreachable])).toEqual([
    ['%b2%e2%ca%d4', true],
    ['测试', undefined],
  ]);
});

/** A listing whose pages lead to the addresses that `next` gives. */
const pagedListing = (next: (address: string) => string | undefined, asked: string[]) =>
  scripted((request, reply) => {
    asked.push(request.url!);
    const link = next(request.url!);
    // The first link has a rel that is not "next", and the second has a comma inside quotes, which
    // must not be taken for the end of the link.
    const links = link ? { link: `</>; rel="first up", <${link}>; title="b, c"; rel="next"` } : undefined;
    // Each page holds one entry, named after the number of requests so far, so the names tell
    // which pages were read and in what order.
    reply.writeHead(207, links).end(`<d:multistatus>${entryOf(String(asked.length))}</d:multistatus>`);
  });

test('a folder that comes in pages is listed whole', async () => {
  const asked: string[] = [];
  // The next address comes once as a path and once as a bare query, which has to be resolved
  // against the page that gave it.
  const pages: Record<string, string> = { '/a/': '/a/?mk=1', '/a/?mk=1': '?mk=2' };
  const url = await pagedListing((address) => pages[address], asked);
  const { items } = await request('webdavList', { credentialId: credentialWith({ url }), path: '/a' });
  expect(items.map(({ name }) => name)).toEqual(['1', '2', '3']);
  expect(items[0]).toMatchObject({ size: 7, mtime: '2026-12-27T11:00:00.000Z' });
  expect(asked).toEqual(['/a/', '/a/?mk=1', '/a/?mk=2']);
});

// The other server writes to the same list, so a count of 1 shows that it was never asked. In the
// circle "/" leads to "/?mk=1", which names itself again, and the listing stops after 2.
test.each([
  ['elsewhere', '读取目录失败：目录的其余内容在其他服务器上', 1],
  ['in a circle', '读取目录失败：服务器没有给出目录的其余内容', 2],
])('a listing whose next page is %s fails', async (where, message, requests) => {
  const asked: string[] = [];
  const elsewhere = await scripted((request) => asked.push(request.url!));
  const url = await pagedListing(() => (where === 'elsewhere' ? elsewhere : '?mk=1'), asked);
  await expect(request('webdavList', { credentialId: credentialWith({ url }) })).rejects.toThrow(message);
  expect(asked).toHaveLength(requests);
});

test('a listing ends with the page that waits for it', async () => {
  // Of the page, only its events matter here, so a bare emitter will do.
  const page = new EventEmitter() as WebContents;
  const answers: ServerResponse[] = [];
  const url = await scripted((_request, reply) => {
    // Begins an answer and leaves it open, so the listing is still waiting when the page goes
    // away.
    reply.writeHead(207).write('<multistatus>');
    answers.push(reply);
  });
  const listing = requestFrom(page, 'webdavList', { credentialId: credentialWith({ url }) });
  await expect.poll(() => answers.length).toBe(1);
  page.emit('destroyed');
  await expect(listing).rejects.toThrow('页面已关闭');
  await expect.poll(() => answers[0]!.destroyed).toBe(true);
});

test.each([
  [{ password: 'wrong' }, '读取目录失败：认证失败，请检查用户名和密码'],
  [{ password: ' ' }, /^缺少 password 配置$/],
  [{ url: 'ftp://host' }, 'url 配置必须以 http:// 或 https:// 开头'],
  [{ url: 'https://' }, /^读取目录失败：地址无效/],
  [{ url: 'http://127.0.0.1:1' }, /^读取目录失败：连接被拒绝/],
])('a listing with %o fails', async (change, message) => {
  await expect(request('webdavList', { credentialId: credentialWith(change) })).rejects.toThrow(message);
});

// ".//." has only empty and "." names, so it means the root just as "///" does. The number in the
// title tells apart the rows that share a channel.
test.each([
  ['webdavDelete', { path: '///' }, '不能删除根目录'],
  ['webdavDelete', { path: './/.' }, '不能删除根目录'],
  ['webdavDownload', {}, '缺少参数 path'],
  ['webdavRename', { path: '/a', newName: 'b/c' }, 'newName 包含非法字符'],
  ['webdavMkdir', { folderName: 'x'.repeat(256) }, 'folderName 长度不能超过 255 个字符'],
  ['webdavUpload', { items: [] }, '缺少参数 items（待上传文件列表）'],
] as const)('%s refuses its arguments (%#)', async (channel, args, message) => {
  // The request itself rejects, so no task is started for wrong arguments.
  await expect(request(channel, { credentialId, ...args })).rejects.toThrow(message);
});
