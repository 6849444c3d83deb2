/*
 * Runs the three cloud clients against one local HTTPS server whose handler, `serve`, each test
 * replaces with the behaviour it needs. The database is opened once, and every client gets a
 * freshly stored credential, so the calls go through the same steps as real ones. The shared tests
 * go through `CALLS`, whose keys are also the service names expected in the messages. The rest pin
 * down what is particular to one service: its unusable replies, its query text and its redirects.
 */
import { EventEmitter, once } from 'node:events';
import type { RequestListener } from 'node:http';
import { globalAgent } from 'node:https';
import { dnspod } from 'tencentcloud-sdk-nodejs-dnspod';
import { afterAll, afterEach, beforeAll, describe, expect, test, vi } from 'vitest';
import { startHttps } from '../../test/peers/https';
import { freePort } from '../../test/peers/port';
import { database } from '../core/database';
import { settings } from '../core/settings';
import { create } from '../credential/store';
import { createAliyunClient } from './aliyun';
import { CLOUD_TIMEOUT_MS } from './call';
import { openCloudCredential } from './credential';
import { createClient } from './rainyun';
import { createTencentClient } from './tencent';

vi.mock('electron', () => import('../../test/electron-stub'));

const serve = vi.fn<RequestListener>();
let server: Awaited<ReturnType<typeof startHttps>>;
beforeAll(async () => {
  await database.init();
  server = await startHttps(serve);
  // The clients accept the local server because its CA is put here; another server's certificate
  // is still refused.
  globalAgent.options.ca = server.caCert;
});
// Runs after a failed test too, so that faked timers do not leak into the next one.
afterEach(() => vi.useRealTimers());
afterAll(() => server.stop());

const stored = (type: string, config: object, enabled: 0 | 1 = 1) =>
  create({ name: '云', type, config: JSON.stringify(config), enabled }).id;

const replyWith = (status: number, body: string) =>
  serve.mockImplementation((_request, response) => void response.writeHead(status).end(body));

/**
 * The address goes into the shared settings first, because the client reads it once, when it is
 * created.
 */
function rainyunAt(address: string) {
  settings.rainyunApi = address;
  return createClient(stored('rainyun-key', { apiKey: 'key' }));
}

const CALLS: Record<string, (address: string) => Promise<unknown>> = {
  async 腾讯云(address) {
    const id = stored('tencent-key', { secretId: 'id', secretKey: 'key' });
    const client = await createTencentClient(id, address, async () => dnspod.v20210323.Client);
    return client.DescribeDomainList({});
  },
  async 阿里云(address) {
    const id = stored('aliyun-key', { accessKeyId: 'id', accessKeySecret: 'key' });
    return (await createAliyunClient(id, address, '2015-01-09')).request('DescribeDomains', {});
  },
  雨云: (address) => rainyunAt(address).request('GET', '/product/'),
};

test('a cloud credential gives its trimmed keys, or names the first that is of no use', () => {
  const open = (config: object, enabled: 0 | 1 = 1) =>
    openCloudCredential(stored('tencent-key', config, enabled), 'tencent-key', ['secretId', 'secretKey']);
  // The line break after the key is trimmed, and `other` is dropped because it was not asked for.
  expect(open({ secretId: ' id ', secretKey: 'key\n', other: 1 })).toEqual({
    secretId: 'id',
    secretKey: 'key',
  });
  // A number is not text, so 7 counts as missing. `secretKey` is absent as well, but the first
  // field in order is the one named.
  expect(() => open({ secretId: 7 })).toThrow('缺少 secretId 配置');
  expect(() => open({ secretId: 'id', secretKey: ' ' })).toThrow('缺少 secretKey 配置');
  expect(() => open({ secretId: '密钥' })).toThrow('secretId 含有中文等无效字符');
  // The config lacks both keys, so this also shows that a disabled credential is reported before
  // its fields are looked at.
  expect(() => open({}, 0)).toThrow('该凭证已被禁用');
});

describe.each(Object.entries(CALLS))('%s', (service, call) => {
  test('a connection that fails is explained in Chinese', async () => {
    const port = await freePort();
    await expect(call(`https://127.0.0.1:${port}`)).rejects.toThrow(
      `请求${service}失败: 连接被拒绝（connect ECONNREFUSED 127.0.0.1:${port}）`,
    );
    // The same server, reached by a name that its certificate does not carry.
    await expect(call(server.origin.replace('127.0.0.1', 'localhost'))).rejects.toThrow('对方证书与地址不符');
    const stranger = await startHttps(serve);
    await expect(call(stranger.origin)).rejects.toThrow('对方证书不受信任');
    await stranger.stop();

    // Three breaks follow: before any head, within a reply of unknown length, and within one that
    // announced 100 bytes and sent one.
    serve.mockImplementation((request) => void request.socket.destroy());
    await expect(call(server.origin)).rejects.toThrow('连接中断');
    serve.mockImplementation(({ socket }, response) => void response.write('{', () => socket.destroy()));
    await expect(call(server.origin)).rejects.toThrow('连接中断');
    serve.mockImplementation(({ socket }, response) => {
      response.setHeader('content-length', 100).write('{', () => socket.destroy());
    });
    await expect(call(server.origin)).rejects.toThrow('连接中断');
  });

  test.each(['before', 'within'])('silence %s the reply ends at the limit', async (when) => {
    // Tells the test when the server has the request and has gone silent.
    const requests = new EventEmitter();
    serve.mockImplementation((_request, response) => {
      if (when === 'within') response.write('{', () => requests.emit('waiting'));
      else requests.emit('waiting');
    });
    // Only these two are faked, so real sockets still work. It must come before the call, which
    // sets its timer through them.
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    // The expectation is attached before the clock moves, so the rejection has a handler by the
    // time it happens.
    const failure = expect(call(server.origin)).rejects.toThrow(`请求${service}超时`);
    // Moving the clock earlier would test a slow connection instead of a silent reply.
    await once(requests, 'waiting');
    await vi.advanceTimersByTimeAsync(CLOUD_TIMEOUT_MS);
    await failure;
  });
});

// Tencent's 502 is judged by its status, Aliyun's `{}` by the absent RequestId. Rainyun's message
// lacks the service name because a refusal passes through `callCloud` unchanged.
test.each([
  ['腾讯云', 502, '{}', '请求腾讯云失败: HTTP 502 Bad Gateway'],
  ['腾讯云', 200, '<html>', '请求腾讯云失败: 应答无法识别'],
  ['腾讯云', 200, '{}', '请求腾讯云失败: 应答无法识别'],
  ['阿里云', 502, '{}', '请求阿里云失败: 应答无法识别'],
  ['阿里云', 502, '<html>', '请求阿里云失败: 应答无法识别'],
  ['雨云', 502, '<html>', '请求失败: 502 Bad Gateway'],
])('%s: HTTP %i with %s is no success', async (service, status, body, message) => {
  replyWith(status, body);
  await expect(CALLS[service]!(server.origin)).rejects.toThrow(message);
});

test("Rainyun's client encodes a query, and returns or throws the reply as it was read", async () => {
  // The slash at the end of the address is dropped, so `/a` is not asked for as `//a`.
  const { request } = rainyunAt(`${server.origin}/`);
  replyWith(200, '');
  // The list travels as the JSON text `[1]`, and `none` leaves no trace in the address.
  expect(await request('GET', '/a', { query: { list: [1], text: 'a b&', none: null } })).toBeNull();
  const [{ url, headers }] = serve.mock.lastCall!;
  expect(url).toBe('/a?list=%5B1%5D&text=a+b%26');
  expect(headers).not.toHaveProperty('content-type');

  replyWith(200, 'ok');
  expect(await request('GET', '/a', { query: { none: undefined } })).toBe('ok');
  expect(serve.mock.lastCall![0].url).toBe('/a');

  const response = { code: 30002, message: '需要登录' };
  replyWith(403, JSON.stringify(response));
  await expect(request('GET', '/a')).rejects.toMatchObject({ ...response, status: 403, response });
});

// Rows one and two differ from `/a` by a slash alone, and the query sent stays `id=1` even where
// the location says `id=2`. Another path or another host gets no second request.
test.each([
  ['/a/', ['/a?id=1', '/a/?id=1']],
  ['/a/?id=2', ['/a?id=1', '/a/?id=1']],
  ['/b/', ['/a?id=1']],
  ['//localhost/a/', ['/a?id=1']],
])("Rainyun's client follows a redirect to %s only for a slash, and only once", async (location, asked) => {
  const { request } = rainyunAt(server.origin);
  // The mock still holds the calls of earlier tests, which would be counted below.
  serve.mockClear();
  serve.mockImplementation((_request, response) => void response.writeHead(307, { location }).end());
  // The server answers everything with 307, so a redirect that is followed ends in a refusal too.
  await expect(request('DELETE', '/a', { query: { id: 1 } })).rejects.toThrow('请求失败: 307');
  const calls = serve.mock.calls.map(([{ method, url, headers }]) => [method, url, headers['x-api-key']]);
  expect(calls).toEqual(asked.map((url) => ['DELETE', url, 'key']));
});
