/*
 * Checks how cloud targets are cleaned up and how objects are read, written and deleted, for S3
 * and WebDAV alike. Small servers made by `serve` give the odd answers: endless data, web pages,
 * redirects. The shared suite at the end runs against an S3 and a WebDAV peer and holds both to
 * the same results.
 */
import { once } from 'node:events';
import { createServer, type RequestListener } from 'node:http';
import type { AddressInfo } from 'node:net';
import { PassThrough } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import { createGzip } from 'node:zlib';
import { afterAll, beforeAll, describe, expect, onTestFinished, test, vi } from 'vitest';
import { startHttps } from '../../test/peers/https';
import { startS3 } from '../../test/peers/s3';
import { startWebdav } from '../../test/peers/webdav';
import { trustSystemRoots } from '../core/trusted-roots';
import { deleteRemote, getRemote, normalizeCloudTarget, putRemote } from './target';

vi.mock('electron', () => import('../../test/electron-stub'));

const s3 = { endpoint: 'http://127.0.0.1:9', accessKeyId: 'a', secretAccessKey: 'b', bucket: 'c' };
/**
 * The password is a single space on purpose: it has to pass as it is, while a blank user name is
 * refused.
 */
const webdav = { url: 'http://127.0.0.1:9', username: 'a', password: ' ' };
const BAD_PATH = '云端路径仅允许字母、数字与 . _ - / 字符，长度不超过 512';

// A path of slashes alone is refused because nothing remains once the leading ones are removed.
// 513 characters are one too many.
test.each([
  [undefined, '云端目标缺失'],
  [{ type: 's3', path: '///', config: s3 }, BAD_PATH],
  [{ type: 's3', path: 'a b', config: s3 }, BAD_PATH],
  [{ type: 's3', path: '节点', config: s3 }, BAD_PATH],
  [{ type: 's3', path: 'a'.repeat(513), config: s3 }, BAD_PATH],
  [
    { type: 's3', path: 'a', config: { ...s3, bucket: ' ' } },
    'S3 凭证配置不完整（缺少 endpoint/accessKeyId/secretAccessKey/bucket）',
  ],
  [
    { type: 'webdav', path: 'a', config: { ...webdav, url: 'ftp://a' } },
    'WebDAV url 必须以 http:// 或 https:// 开头',
  ],
  [
    { type: 'webdav', path: 'a', config: { ...webdav, username: ' ' } },
    'WebDAV 凭证配置不完整（缺少 username/password）',
  ],
  [{ type: 'ssh', path: 'a' }, '不支持的云端目标类型: ssh'],
])('refuses a target that leads nowhere: %j', (target, message) => {
  // An `Error` object compares the whole message; a plain string would accept a part of it.
  expect(() => normalizeCloudTarget(target)).toThrow(new Error(message));
});

test('takes a target as people write it', () => {
  // The path has 514 characters as written and 512 without its slashes, so the limit applies to
  // what is left. Unknown members such as `prefix` are dropped, and the missing ones get defaults.
  expect(
    normalizeCloudTarget({
      type: 's3',
      path: `//${'a'.repeat(512)}`,
      config: { ...s3, bucket: ' c ', prefix: 'ignored' },
    }),
  ).toEqual({
    type: 's3',
    path: 'a'.repeat(512),
    config: { ...s3, bucket: 'c', region: 'auto', forcePathStyle: false },
  });
  const upperCase = { ...webdav, url: 'HTTPS://a' };
  expect(normalizeCloudTarget({ type: 'webdav', path: 'a', config: upperCase }).config).toEqual(upperCase);
});

test.each([
  ['s3', s3],
  ['webdav', webdav],
])('says in Chinese why a %s storage cannot be reached', async (type, config) => {
  await expect(getRemote({ type, path: 'a', config })).rejects.toThrow(/^读取云端失败: 连接被拒绝（/);
});

/**
 * Port 0 lets the system choose a free one. Closing alone would wait for connections that are
 * still open, so these are cut as well.
 */
async function serve(answer: RequestListener): Promise<string> {
  const storage = createServer(answer).listen(0, '127.0.0.1');
  await once(storage, 'listening');
  onTestFinished(() => storage.close().closeAllConnections());
  return `http://127.0.0.1:${(storage.address() as AddressInfo).port}`;
}

function* endless() {
  for (;;) yield Buffer.alloc(1024 * 1024);
}

test.each([
  ['s3', 'identity', { ...s3, forcePathStyle: true }],
  ['webdav', 'identity', webdav],
  ['webdav', 'gzip', webdav],
])('stops reading an object without an end: %s, %s', async (type, encoding, config) => {
  // Becomes true when the pipeline fails. As the source never ends, that happens when the reader
  // drops the connection, which shows that it has stopped and not merely reported an error.
  let isOver = false;
  const address = await serve((_request, reply) => {
    reply.setHeader('Content-Encoding', encoding);
    // Zeros pack very small, so the gzip row covers a reply that is short on the wire and huge
    // once unpacked.
    const packed = encoding === 'gzip' ? createGzip() : new PassThrough();
    pipeline(endless, packed, reply).catch(() => (isOver = true));
  });
  // Has both address members, so that one target serves either type.
  const target = { type, path: 'a', config: { ...config, endpoint: address, url: address } };
  await expect(getRemote(target)).rejects.toThrow('读取云端失败: 应答过大，超过 8 MB');
  await expect.poll(() => isOver).toBe(true);
});

test('an upload to a web server that answers everything with a page fails', async () => {
  const endpoint = await serve((request, reply) => {
    // The body is read to its end first, so the upload itself succeeds and just the content of the
    // answer can give the server away.
    request.resume().on('end', () => reply.end('<html></html>'));
  });
  const target = { type: 's3', path: 'a', config: { ...s3, endpoint, forcePathStyle: true } };
  await expect(putRemote(target, 'x')).rejects.toThrow(
    '上传云端失败: 对方不是存储服务，请检查地址（HTTP 200）',
  );
});

test('a web page is no object', async () => {
  // Begins with a line break, so looking at the first character would not be enough to know a
  // page.
  const address = await serve((_request, reply) => reply.end('\n<!DOCTYPE html><html></html>'));
  for (const [type, config] of [
    ['s3', { ...s3, endpoint: address, forcePathStyle: true }],
    ['webdav', { ...webdav, url: address }],
  ])
    await expect(getRemote({ type, path: 'a', config })).rejects.toThrow(
      '读取云端失败: 对方不是存储服务，请检查地址（HTTP 200）',
    );
});

test('names the address to which a plain one leads, and at which the login is missing', async () => {
  // Answers 200 when a login arrives and 401 when none does.
  const secure = await startHttps((request, reply) =>
    reply.writeHead(request.headers.authorization ? 200 : 401).end('x'),
  );
  onTestFinished(() => secure.stop());
  // Set before `trustSystemRoots` runs, so that the certificate of the local server is accepted
  // and the redirect gets as far as the 401.
  vi.stubEnv('SSL_CERT_FILE', secure.caFile);
  await trustSystemRoots();
  // The redirect leads to another origin, where the authorization header is not sent along. The
  // expected message therefore names the address to enter directly.
  const url = await serve(({ url }, reply) => reply.writeHead(301, { location: secure.origin + url }).end());
  await expect(getRemote({ type: 'webdav', path: 'a', config: { ...webdav, url } })).rejects.toThrow(
    `读取云端失败: 地址跳转后登录信息丢失，请改用 ${secure.origin}`,
  );
});

describe.each([
  ['s3', startS3, { accessKeyId: 'wrong' }, 'The AWS Access Key Id'],
  ['webdav', startWebdav, { password: 'wrong' }, '认证失败，请检查用户名和密码（HTTP 401）'],
] as const)('%s', (type, start, wrong, reason) => {
  let server: Awaited<ReturnType<typeof start>>;
  const target = (path: string, changed = {}) => ({ type, path, config: { ...server.config, ...changed } });
  beforeAll(async () => void (server = await start()));
  afterAll(() => server.stop());

  test('keeps exactly the bytes that it is given', async () => {
    // Zero, CR, LF, 255 and multi-byte characters would all be damaged by a conversion to text or
    // of line ends.
    const bytes = Buffer.from([0, 13, 10, 255, ...Buffer.from('节点')]);
    await putRemote(target('desk/of/ice.dat'), 'replaced by a shorter one');
    // The leading slash names the same object. It held 25 bytes and now gets 10, so a remainder of
    // the old content would show.
    await putRemote(target('/desk/of/ice.dat'), bytes);
    expect(Buffer.from((await getRemote(target('desk/of/ice.dat')))!)).toEqual(bytes);
    // 7 MB stay below the limit of 8 MB for an answer.
    await putRemote(target('large.dat'), Buffer.alloc(7 * 2 ** 20));
    expect((await getRemote(target('large.dat')))!.length).toBe(7 * 2 ** 20);

    await deleteRemote(target('desk/of/ice.dat'));
    expect(await getRemote(target('desk/of/ice.dat'))).toBeNull();
    // Deleting what is already gone counts as success, so a repeated delete does no harm.
    expect(await deleteRemote(target('desk/of/ice.dat'))).toBe(true);
  });

  test('takes what lies below a missing folder for missing', async () => {
    expect(await getRemote(target('no/such/folder/a.dat'))).toBeNull();
    expect(await deleteRemote(target('no/such/folder/a.dat'))).toBe(true);
  });

  // `ice.dat` does not exist at this path, so a refusal mistaken for a missing object would give
  // null or true here and not an error.
  test('tells a refusal from a missing object', async () => {
    await expect(getRemote(target('ice.dat', wrong))).rejects.toThrow(`读取云端失败: ${reason}`);
    await expect(putRemote(target('ice.dat', wrong), 'x')).rejects.toThrow(`上传云端失败: ${reason}`);
    await expect(deleteRemote(target('ice.dat', wrong))).rejects.toThrow(`删除云端对象失败: ${reason}`);
  });
});
