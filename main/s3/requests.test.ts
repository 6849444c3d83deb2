/*
 * Exercises the S3 requests end to end over HTTP on the local machine. The tests share one storage
 * server, started once with the database and the handlers; where it cannot give the answer a test
 * needs, scripted puts a small server in its place, and throughRelay puts a relay in front of it
 * to break or count connections. Quick calls go through request, long ones through tasks.
 * Downloads and logged errors are cleared before each test, but the shared bucket is not, so tests
 * that fill it use folders of their own.
 */
import { execFile } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import { symlinkSync, truncateSync } from 'node:fs';
import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { promisify } from 'node:util';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { freePort } from '../../test/peers/port';
import { startRelay } from '../../test/peers/relay';
import { startS3 } from '../../test/peers/s3';
import { request } from '../../test/request';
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
import { plant, type Tree } from '../../test/trees';
import { database } from '../core/database';
import { logger } from '../core/logger';
import { update } from '../credential/store';
import { registerS3Ipc } from './requests';

// Vitest hoists this above the imports, so the modules they load already get the stub.
vi.mock('electron', () => import('../../test/electron-stub'));

let server: Awaited<ReturnType<typeof startS3>>;
let credentialId: number;
const logError = vi.spyOn(logger, 'error');

beforeAll(async () => {
  // Both are awaited before the credential is added, which takes its config from the running
  // server.
  [server] = await Promise.all([startS3(), database.init()]);
  credentialId = addCredential('s3', server.config);
  registerS3Ipc();
});
afterAll(() => server.stop());
beforeEach(() => {
  emptyDownloads();
  logError.mockClear();
});

/**
 * A null token, as a last page returns it, asks for the first page, just as a missing one does.
 */
const list = (prefix: string, continuationToken?: string | null, id = credentialId) =>
  request('s3List', { credentialId: id, prefix, continuationToken });

/** Stores the files below a folder of the root. */
const store = (name: string, files: Tree) =>
  completeTask('s3Upload', {
    credentialId,
    items: [{ localPath: plant(join(folderWith(), name), files) }],
  });

/** A credential for a storage that answers as no well-behaved one can be made to. */
async function scripted(answer: (request: IncomingMessage, reply: ServerResponse) => unknown) {
  // Port 0 lets the system choose a free one, which can be read from address() only after the
  // listening event.
  const storage = createServer((request, reply) => void answer(request, reply)).listen(0, '127.0.0.1');
  await once(storage, 'listening');
  // close alone waits for answers that are still open, and some tests never end theirs, so the
  // connections are cut as well.
  onTestFinished(() => storage.close().closeAllConnections());
  const endpoint = `http://127.0.0.1:${(storage.address() as AddressInfo).port}`;
  return addCredential('s3', { ...server.config, endpoint });
}

/**
 * The client's listings carry max-keys, and its requests for an object do not.
 */
const isListing = ({ url }: IncomingMessage) => url!.includes('max-keys');
/**
 * A name with a final slash becomes a folder, any other an object. No Size is given, so a
 * download's scan takes it as 0.
 */
const entryOf = (name: string) =>
  name.endsWith('/')
    ? `<CommonPrefixes><Prefix>${name}</Prefix></CommonPrefixes>`
    : `<Contents><Key>${name}</Key></Contents>`;
const listingOf = (names: string[], more = '') =>
  `<ListBucketResult><Name>fleet</Name>${names.map(entryOf).join('')}${more}</ListBucketResult>`;

const inByteOrder = (a: string, b: string) => Buffer.compare(Buffer.from(a), Buffer.from(b));

/** A storage that overlooks the newer listing with its tokens, and goes on from a marker only, ten names at a time. */
const pagingByMarker = (keys: Set<string>, nextMarker: (lastName: string) => string) =>
  scripted(async (request, reply) => {
    if (request.method === 'POST') {
      // Splitting at the Key tags yields the names along with scraps of XML. Deleting a scrap from
      // the set does nothing, so the pieces need no sorting out.
      for (const part of (await text(request)).split(/<\/?Key>/)) keys.delete(part);
      return reply.end('<DeleteResult/>');
    }
    // Whatever is neither a deletion nor a listing is a download, and every object holds 'x'.
    if (!isListing(request)) return reply.end('x');
    const query = new URL(request.url!, 'http://storage').searchParams;
    const prefix = query.get('prefix')!;
    // With a delimiter a name ends at its first slash, so 'd/😀/a' under 'd/' is listed as 'd/😀/';
    // without one the whole key is kept.
    const firstName = query.has('delimiter') ? /[^/]*\/?/ : /.*/;
    const names = [...keys]
      .filter((key) => key.startsWith(prefix))
      .map((key) => prefix + firstName.exec(key.slice(prefix.length))![0])
      .filter((name) => inByteOrder(name, query.get('marker') ?? '') > 0);
    // Keys of one folder have been cut to the same name by now, and the set makes one entry of
    // them. It must happen before the page is cut, or a folder would use up several of the ten
    // places.
    const left = [...new Set(names)].sort(inByteOrder);
    const page = left.slice(0, 10);
    // A truncated page without NextContinuationToken is what makes listPage ask again by marker.
    // An empty NextMarker leaves it to take the last name of the page.
    const next = `<IsTruncated>true</IsTruncated><NextMarker>${nextMarker(page.at(-1)!)}</NextMarker>`;
    reply.end(listingOf(page, left.length > 10 ? next : ''));
  });

async function throughRelay() {
  const relay = await startRelay(Number(new URL(server.config.endpoint).port));
  onTestFinished(relay.stop);
  return {
    relay,
    credentialId: addCredential('s3', { ...server.config, endpoint: `http://127.0.0.1:${relay.port}` }),
  };
}

test('a tree comes back byte for byte, without its links', async () => {
  const localPath = plant(join(folderWith(), '相册'), AWKWARD_FILES);
  // The link must not be followed or counted: the log below speaks of 4 files, those of
  // AWKWARD_FILES alone.
  symlinkSync('/etc/passwd', join(localPath, 'link'));
  const upload = await completeTask('s3Upload', { credentialId, prefix: 'backup/', items: [{ localPath }] });
  expect(upload.name).toBe('上传 相册');
  expect(upload.log.slice(0, 3)).toEqual(['开始上传文件夹: 相册', '共 4 个文件', '总大小: 3.00 MB']);
  // This stores a key that ends in a slash. The scan for a download skips such keys, so the folder
  // adds no file to the tree.
  await request('s3CreateFolder', { credentialId, prefix: 'backup/相册/', folderName: '空的' });

  const download = await completeTask('s3DownloadDir', { credentialId, prefix: 'backup/相册/' });
  expect(download).toMatchObject({ name: '下载文件夹 相册', savePath: join(downloads, '相册') });
  expectFiles(download.savePath!, AWKWARD_FILES);
});

test('single files go up with their types and come down under free names', async () => {
  const folder = folderWith({ 'a.json': '{}', 'empty.bin': '' });
  const items = ['a.json', 'empty.bin'].map((name) => ({ localPath: join(folder, name) }));
  // The prefix has no final slash here, yet the objects land below it, as 'single/a.json' shows
  // further down.
  const { name, log } = await completeTask('s3Upload', { credentialId, prefix: 'single', items });
  expect(name).toBe('批量上传 2 个文件');
  expect(log.slice(-5)).toEqual([
    '开始上传: empty.bin',
    '上传中，进度仅参考',
    '正在上传: empty.bin  上传完成',
    '已上传: empty.bin (2/2)',
    '批量上传完成',
  ]);
  const file = { credentialId, key: 'single/a.json' };
  expect(await request('s3Preview', file)).toMatchObject({ mimeType: 'application/json', content: '{}' });
  // Both downloads run at once and want the same name, so the second must find it taken even if
  // the first has not finished.
  await Promise.all([completeTask('s3Download', file), completeTask('s3Download', file)]);
  expectFiles(downloads, { 'a.json': '{}', 'a (1).json': '{}' });
});

test('a folder is listed twenty entries at a time, without its own marker', async () => {
  // The numbers run from 10 to 34, all of two digits, so that their order as text is also their
  // order as numbers.
  const names = Array.from({ length: 25 }, (_, index) => `${index + 10}.txt`);
  await store('paged', Object.fromEntries(names.map((name) => [name, 'x'])));
  const first = await list('paged/');
  const second = await list('paged/', first.nextToken);
  expect([first.objects.length, first.isTruncated, second.nextToken]).toEqual([20, true, null]);
  expect([...first.objects, ...second.objects].map(({ name }) => name)).toEqual(names);

  const { key } = await request('s3CreateFolder', {
    credentialId,
    prefix: 'new/',
    folderName: ' 新建 文件夹 ',
  });
  // Only the blanks at the ends are trimmed; the one inside the name stays.
  expect(key).toBe('new/新建 文件夹/');
  expect((await list('new/')).prefixes).toEqual(['新建 文件夹']);
  expect((await list(key)).objects).toEqual([]);
});

test.each([
  ['says from which', (lastName: string) => lastName],
  ['leaves that to the names', () => ''],
])('a storage that goes on from a marker and %s is read to its end', async (_, nextMarker) => {
  const files = Array.from({ length: 25 }, (_, index) => `${index}.txt`);
  // The letter comes before the emoji in the order of bytes, and after it in that of a text's characters.
  const names = [...files.slice(0, 8), 'Ａ', '😀/a', '😀b', ...files.map((name) => `😀/${name}`), '😁/a'];
  const keys = new Set(names.map((name) => `d/${name}`));
  const credentialId = await pagingByMarker(keys, nextMarker);
  const first = await list('d/', null, credentialId);
  const second = await list('d/', first.nextToken, credentialId);
  // In byte order the first ten entries are eight files, 'Ａ' and the folder '😀/', which leaves
  // '😀b' and '😁/' for the second page. Where no marker is given, the last name must be found by
  // bytes: by characters it would be 'Ａ', and '😀/' would be listed twice.
  expect([first, second].map(({ prefixes, objects }) => [prefixes, objects.length])).toEqual([
    [['😀'], 9],
    [['😁'], 1],
  ]);
  // The folder '😀' alone holds 26 files, so its scan takes three pages of ten.
  await completeTask('s3DownloadDir', { credentialId, prefix: 'd/' });
  expectFiles(join(downloads, 'd'), Object.fromEntries(names.map((name) => [name, 'x'])));
  // Each page is deleted before the next is asked for. That skips nothing, because a marker is a
  // name to go on from and not a position.
  await completeTask('s3Delete', { credentialId, prefix: 'd/' });
  expect([...keys]).toEqual([]);
});

test('a listing that does not move on is a failure', async () => {
  const keys = new Set(Array.from({ length: 30 }, (_, index) => `d/${index}`));
  // The second page is asked for with 'd/0' and names 'd/0' again as its successor. Without the
  // comparison of the two tokens in listPage this would go round for ever.
  const credentialId = await pagingByMarker(keys, () => 'd/0');
  const message = '存储服务没有给出后面的文件，列表不完整';
  expect(await runTask('s3DownloadDir', { credentialId, prefix: 'd/' })).toMatchObject({ message });
  expect(await runTask('s3Delete', { credentialId, prefix: 'd/' })).toMatchObject({ message });
});

test('a presigned link works in curl', async () => {
  await store('shared', { '报告 #1.txt': '内容' });
  // The lifetime is given as text and still accepted. The blank and the '#' in the key have to be
  // escaped, or curl would cut the address at the '#'.
  const link = await request('s3Presign', { credentialId, key: 'shared/报告 #1.txt', expiresIn: '600' });
  expect(link).toMatchObject({ url: expect.stringContaining('X-Amz-Expires=600'), fileName: '报告 #1.txt' });
  // The -f option turns an HTTP error into a failure of curl, and --noproxy keeps a proxy from the
  // environment out of a local address.
  expect((await promisify(execFile)('curl', ['-sf', '--noproxy', '*', link.url])).stdout).toBe('内容');
});

test('a deletion takes the keys, or the folder and not its namesakes', async () => {
  await store('gone', { 'docs/a.txt': 'a', 'docs/x/y.txt': 'y', 'docs2/b.txt': 'b', 'c.txt': 'c' });
  // With a prefix the keys are ignored, so 'gone/c.txt' survives this call. 'docs2' survives
  // because the prefix is given its slash before listing.
  const folder = await completeTask('s3Delete', { credentialId, prefix: 'gone/docs', keys: ['gone/c.txt'] });
  expect(folder).toMatchObject({
    name: '删除 gone/docs',
    log: ['正在删除文件夹: gone/docs', '共删除 2 个文件'],
  });
  expect(await list('gone/')).toMatchObject({ prefixes: ['docs2'], objects: [{ name: 'c.txt' }] });
  // The key 'gone/never' does not exist, and deleting it is no failure.
  await completeTask('s3Delete', { credentialId, keys: ['gone/c.txt', 'gone/never'] });
  expect((await list('gone/')).objects).toEqual([]);
});

// The unclosed <hr> keeps the first page from being read as XML. The second is well formed and
// merely has nothing of a storage's answer in it, so a parser's error alone would not give it
// away.
test.each(['<!DOCTYPE html><html><body><hr></body></html>', '<html><body>Welcome</body></html>'])(
  'a web server that answers everything with a page is no storage: %s',
  async (page) => {
    const credentialId = await scripted((request, reply) => {
      // The end event comes only once the body has been consumed, so an upload is read to its end
      // before the page is sent.
      request.resume();
      request.on('end', () => reply.setHeader('Content-Type', 'text/html').end(page));
    });
    const items = [{ localPath: join(folderWith({ file: 'x' }), 'file') }];
    const message = '对方不是存储服务，请检查地址（HTTP 200）';
    await expect(request('s3List', { credentialId })).rejects.toThrow(message);
    await expect(request('s3CreateFolder', { credentialId, folderName: 'a' })).rejects.toThrow(message);
    expect(await runTask('s3Upload', { credentialId, items })).toMatchObject({ status: 'failed', message });
    expect(await runTask('s3Delete', { credentialId, keys: ['a'] })).toMatchObject({ message });
  },
);

// Where the body holds no error of the storage, the status decides the message and is quoted in
// it. Otherwise the storage's own message is kept, alone or, for the code in the last row, behind
// an explanation.
test.each([
  [302, '', '服务器已改用其他地址，请检查是否应为 https://（HTTP 302）'],
  [403, '', '没有权限执行该操作（HTTP 403）'],
  [404, 'no page here', '资源不存在（HTTP 404）'],
  [405, '', '服务器拒绝了请求（HTTP 405）'],
  [502, '<html><body><hr></body></html>', '服务器出错（HTTP 502）'],
  [403, '<Error><Code>AccessDenied</Code><Message>Not yours</Message></Error>', 'Not yours'],
  [
    403,
    '<Error><Code>PublicEndpointForbidden</Code><Message>Not here</Message></Error>',
    expect.stringMatching(/^该阿里云账号不能使用公网 Endpoint，请给存储桶绑定域名.*（Not here）$/),
  ],
])('an answer with status %i says what is wrong: %s', async (status, body, message) => {
  const credentialId = await scripted((_request, reply) => reply.writeHead(status).end(body));
  await expect(request('s3List', { credentialId })).rejects.toMatchObject({ message });
});

// 'localhost:9000' parses as an address whose scheme is 'localhost:', so being parseable is not
// enough. The other two lack a scheme and a host.
test.each(['minio.example', 'localhost:9000', 'https://'])('the endpoint %s is refused', async (endpoint) => {
  const credentialId = addCredential('s3', { ...server.config, endpoint });
  await expect(request('s3List', { credentialId })).rejects.toThrow(/^地址无效，应是以 http/);
});

test('a deletion with a refused key fails; it carries the MD5 of its body and no other checksum', async () => {
  const credentialId = await scripted(async (request, reply) => {
    if (isListing(request)) return reply.end(listingOf(['d/甲', 'd/b']));
    const digest = createHash('md5').update(await text(request));
    const checksums = Object.entries(request.headers).filter(([name]) => /md5|checksum/.test(name));
    // An array of one pair reads 'name,value' as text. A further checksum header would lengthen it
    // and a missing one would empty it, and either gets status 400.
    if (String(checksums) !== `content-md5,${digest.digest('base64')}`) return reply.writeHead(400).end();
    const refused = '<Error><Key>d/b</Key><Code>AccessDenied</Code></Error>';
    // The reply has status 200 although one key was refused, so the failure can come only from its
    // Errors.
    reply.end(`<DeleteResult><Deleted><Key>d/甲</Key></Deleted>${refused}</DeleteResult>`);
  });
  const outcome = await runTask('s3Delete', { credentialId, prefix: 'd/' });
  expect(outcome).toMatchObject({ status: 'failed', message: '1 个文件删除失败' });
  expect(outcome.log).toContain('删除失败: d/b (AccessDenied)');
});

test('a folder download keeps names that meet and leaves out those that lead outside', async () => {
  // Each object answers with its own path, without bucket and query, so the content of a saved
  // file tells which key it came from.
  const credentialId = await scripted((request, reply) =>
    reply.end(
      isListing(request)
        ? listingOf(['d/a', 'd/a/b', 'd/a//b', 'd/../evil', 'd/.'])
        : request.url!.replace(/^\/fleet|\?.*/g, ''),
    ),
  );
  const { log, message } = await runTask('s3DownloadDir', { credentialId, prefix: 'd/' });
  // 'd/a' is both a file and a folder, and the file gives way as 'a (1)'. The doubled slash in
  // 'd/a//b' collapses onto 'd/a/b', which is taken, so that one becomes 'b (1)'.
  expectFiles(downloads, { 'd/a (1)': '/d/a', 'd/a/b': '/d/a/b', 'd/a/b (1)': '/d/a//b' });
  expect(log).toContain('已跳过（路径超出保存目录）: d/../evil');
  expect(message).toBe('下载完成，已跳过 2 项');
});

test.each([
  [0, '文件夹为空'],
  [10_001, '文件数量超过上限 10000，请缩小下载范围'],
])('a folder of %i files is not downloaded', async (length, message) => {
  // The upper case is one file over the limit, and all its names come on a single page.
  const keys = Array.from({ length }, (_, index) => `d/${index}`);
  const credentialId = await scripted((_request, reply) => reply.end(listingOf(keys)));
  expect(await runTask('s3DownloadDir', { credentialId, prefix: 'd/' })).toMatchObject({ message });
  expectFiles(downloads, {});
});

test('a preview stops reading an object that has no length and no end', async () => {
  let isClosed = false;
  // Nothing declares a length and the answer is never ended, so the preview can only stop by
  // counting what it has read.
  const credentialId = await scripted((_request, reply) =>
    reply.on('close', () => (isClosed = true)).write(Buffer.alloc(2 * MEGABYTE)),
  );
  await expect(request('s3Preview', { credentialId, key: 'a.log' })).rejects.toThrow('文件过大，无法预览');
  // Refusing is not enough: the connection must be closed too, or the storage could go on sending.
  await expect.poll(() => isClosed).toBe(true);
});

test('a storage that cannot be reached says why in Chinese', async () => {
  const endpoint = `http://127.0.0.1:${await freePort()}`;
  const credentialId = addCredential('s3', { ...server.config, endpoint });
  await expect(request('s3List', { credentialId })).rejects.toThrow('连接被拒绝（connect ECONNREFUSED');
});

test('a download that breaks or is cancelled leaves no file and no connection', async () => {
  await store('large', { file: Buffer.alloc(8 * MEGABYTE) });
  const { relay, credentialId } = await throughRelay();
  // Not awaited, because the relay fails only after a megabyte has passed, and the download that
  // moves it starts on the next line. The file has eight, so the break falls in the middle of its
  // body.
  void relay.failAfter(MEGABYTE, 'cut');
  expect(await runTask('s3Download', { credentialId, key: 'large/file' })).toMatchObject({
    status: 'failed',
    message: expect.stringContaining('连接中断'),
  });

  const silent = relay.failAfter(MEGABYTE, 'silence');
  const download = await startTask('s3Download', { credentialId, key: 'large/file' });
  // Cancelling waits until the relay has gone quiet, so the download is stopped while no more data
  // arrives to wake it.
  await silent;
  download.cancel();
  expect(await download.ended).not.toHaveProperty('savePath');
  expectFiles(downloads, {});
  // Polled, since a socket may close a moment after the task has ended.
  await expect.poll(relay.openConnections).toBe(0);
});

test('an upload fails when it is refused or its file shrinks', async () => {
  const localPath = join(folderWith({ file: 'x' }), 'file');
  const upload = (credentialId: number) => runTask('s3Upload', { credentialId, items: [{ localPath }] });
  expect(await upload(addCredential('s3', { ...server.config, accessKeyId: 'wrong' }))).toMatchObject({
    status: 'failed',
    message: expect.stringContaining('Access Key Id'),
  });
  // Here truncateSync enlarges the one-byte file to 64 MB, so that much of it is still unread when
  // the request arrives and it is cut to nothing.
  truncateSync(localPath, 64 * MEGABYTE);
  const shrinking = await scripted((request) => {
    truncateSync(localPath);
    request.resume();
  });
  expect(await upload(shrinking)).toMatchObject({ status: 'failed', message: '文件在上传期间变短了' });
});

test('an upload estimates its progress until the storage answers', async () => {
  // Only these clocks are faked; the other timers stay real.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval', 'performance'] });
  onTestFinished(() => void vi.useRealTimers());
  const credentialId = await scripted(async (request, reply) => {
    await text(request);
    // The whole body has arrived, and five seconds pass before the answer. For 4 MB that makes the
    // 0.8 MB/s expected below.
    vi.advanceTimersByTime(5000);
    reply.setHeader('ETag', '"a"').end();
  });
  const localPath = join(folderWith({ file: Buffer.alloc(4 * MEGABYTE) }), 'file');
  const { log } = await completeTask('s3Upload', { credentialId, items: [{ localPath }] });
  expect(log).toContain('正在上传: file  预计还需 3s');
  expect(log).toContain('正在上传: file  上传完成 · 0.8 MB/s · 耗时 5.0s');
  // The interval behind the estimate must be cleared once the upload ends.
  expect(vi.getTimerCount()).toBe(0);
});

test('a page learns the size of a local file', async () => {
  const folder = folderWith({ file: 'abc' });
  expect(await request('s3StatFile', join(folder, 'file'))).toEqual({ size: 3 });
  await expect(request('s3StatFile', join(folder, 'never'))).rejects.toThrow('ENOENT');
  expect(logError).toHaveBeenCalledWith('S3 文件信息', expect.stringContaining('ENOENT'));
});

test('an edited credential counts at once, while its client is otherwise kept', async () => {
  const { relay, credentialId } = await throughRelay();
  await request('s3List', { credentialId });
  await request('s3List', { credentialId });
  // Two listings over one accepted connection show that the second reused the client of the first.
  expect(relay.accepted()).toBe(1);

  // The config is part of the cache's key, so the changed access key leads to a new client at
  // once.
  update(credentialId, { config: JSON.stringify({ ...server.config, accessKeyId: 'wrong' }) });
  await expect(request('s3List', { credentialId })).rejects.toThrow('Access Key Id');
  expect(logError).toHaveBeenCalledWith('S3 列表', expect.stringContaining('Access Key Id'));
  // The credential is opened anew for each call, before the cache is asked, so a cached client
  // does not outlive its being disabled.
  update(credentialId, { enabled: 0 });
  await expect(request('s3List', { credentialId })).rejects.toThrow('该凭证已被禁用');
});

// A blank text, a number and undefined all count as missing. With both endpoint and bucket empty,
// the endpoint is named, being read first.
test.each([
  ['不支持的凭证类型', 'webdav', {}],
  ['缺少 endpoint 配置', 's3', { endpoint: ' ', bucket: '' }],
  ['缺少 secretAccessKey 配置', 's3', { secretAccessKey: 1 }],
  ['缺少 bucket 配置', 's3', { bucket: undefined }],
])('a credential is refused: %s', async (message, type, change) => {
  const credentialId = addCredential(type, { ...server.config, ...change });
  await expect(request('s3List', { credentialId })).rejects.toThrow(message);
});

test.each([
  ['s3List', { credentialId: undefined }, '缺少参数 credentialId'],
  ['s3List', { prefix: 'a..b/' }, 'prefix 不能包含 ".."'],
  ['s3List', { continuationToken: 'x'.repeat(1025) }, 'continuationToken 长度不能超过 1024 个字符'],
  ['s3Preview', { key: 'a\tb' }, 'key 包含非法控制字符'],
  ['s3Presign', { key: 'a', expiresIn: 1.5 }, 'expiresIn 必须是正整数'],
  ['s3Presign', { key: 'a', expiresIn: 604_801 }, 'expiresIn 不能超过 604800 秒'],
  ['s3CreateFolder', { folderName: 'a/b' }, 'folderName 包含非法字符'],
  ['s3CreateFolder', { folderName: '  ' }, '缺少参数 folderName'],
  ['s3Upload', { items: [] }, '缺少参数 items（待上传文件/文件夹列表）'],
  ['s3Upload', { items: [null] }, 'items[0] 必须是对象类型'],
  [
    's3Upload',
    { items: [{ localPath: '/a/../b' }, { localPath: '../a' }] },
    'items[1].localPath 包含非法字符',
  ],
  ['s3Delete', { keys: [] }, '缺少参数 keys 或 prefix'],
  ['s3Delete', { prefix: '//' }, '不能删除整个存储桶'],
  ['s3Delete', { keys: 'a' }, 'keys 必须是数组'],
  ['s3Delete', { keys: Array(1001).fill('a') }, 'keys 数量不能超过 1000 条'],
] as const)('%s refuses its arguments without a log entry (%#)', async (channel, args, message) => {
  // The row's arguments are spread last, so an undefined credentialId replaces the valid one.
  await expect(request(channel, { credentialId, ...args })).rejects.toThrow(message);
  // Refused arguments are not logged, unlike a failure of the operation itself.
  expect(logError).not.toHaveBeenCalled();
});
