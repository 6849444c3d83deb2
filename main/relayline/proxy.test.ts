import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import {
  createServer,
  request as openRequest,
  type IncomingMessage,
  type RequestListener,
  type RequestOptions,
  type ServerResponse,
} from 'node:http';
import { Agent } from 'node:https';
import { connect, type Socket } from 'node:net';
import { buffer, text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { withForwards } from '../../test/forwards';
import { clearIdentity, installIdentity } from '../certificate/replica-identity';
import { database } from '../core/database';
import { relaylineManager } from './manager';
import { MAX_SOCKETS_PER_HOST, PROXY_TIMEOUT } from './proxy';

vi.mock('electron', () => import('../../test/electron-stub'));

const world = withForwards();

async function proxyTo(service: RequestListener) {
  const ports = await world.forward('proxy', createServer(service));
  const open = (options: RequestOptions = {}) =>
    openRequest({ host: '127.0.0.1', port: ports.localPort, agent: false, ...options }).on('error', () => {});
  async function ask(options?: RequestOptions, body?: Buffer): Promise<IncomingMessage> {
    const [reply] = await once(open(options).end(body), 'response');
    return reply;
  }
  return { ...ports, open, ask };
}

const summaryOf = async (reply: IncomingMessage) => `${reply.statusCode} ${await text(reply)}`;

/** Returns the connections to the agent that are opened from now on. */
function watchPool(): () => Socket[] {
  const spy = vi.spyOn(Agent.prototype, 'createConnection');
  onTestFinished(() => spy.mockRestore());
  return () => spy.mock.results.map(({ value }) => value);
}

test('passes a request and its reply on unchanged, but for Host and Connection', async () => {
  // Servers write such a name as UTF-8, and headers are read byte by byte.
  const disposition = `attachment; filename="${Buffer.from('报表').toString('latin1')}.txt"`;
  const replyHeaders = { 'set-cookie': ['a=1', 'b=2'], 'content-disposition': disposition };
  const { ask, remotePort } = await proxyTo((request, response) => {
    response.writeHead(418, replyHeaders);
    request.pipe(response);
  });
  const body = randomBytes(3_000_000);
  const headers = { 'content-type': 'application/json', 'x-token': 'abc', connection: 'close' };
  const reply = await ask({ method: 'PATCH', path: '/a/../b%20c?d=../..', headers }, body);

  expect(reply.statusCode).toBe(418);
  expect(reply.headers).toMatchObject(replyHeaders);
  expect((await buffer(reply)).equals(body)).toBe(true);
  expect(world.node.calls).toMatchObject([
    {
      method: 'PATCH',
      path: `/relayline/${remotePort}/a/../b%20c?d=../..`,
      headers: {
        ...headers,
        host: world.node.address,
        connection: 'keep-alive',
        'content-length': '3000000',
      },
    },
  ]);
});

test('a page from elsewhere gets a sentence, and the node hears nothing of it', async () => {
  const { ask } = await proxyTo(() => {});
  for (let attempt = 0; attempt < 3; attempt++) {
    const reply = await ask({ headers: { origin: 'https://evil.example' } });
    expect(await summaryOf(reply)).toMatch(/^403 .*“透明转发”/);
  }
  expect(world.node.calls).toEqual([]);
  expect(world.log).toEqual([expect.stringContaining('来源 https://evil.example')]);
});

test('a client that asks for a closed connection does not wait for it', async () => {
  const { localPort } = await proxyTo((_request, response) => response.end('done'));
  const client = connect(localPort, '127.0.0.1');
  const began = Date.now();
  client.write('GET / HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\n\r\n');
  expect(await text(client)).toMatch(/connection: close[^]*done/i);
  // A connection that is kept ends after six seconds.
  expect(Date.now() - began).toBeLessThan(5000);
});

test("a target cannot reach the agent's own paths", async () => {
  const { ask } = await proxyTo(() => {});
  expect(await summaryOf(await ask({ path: '/../../containers' }))).toBe('400 请求路径无效');
  expect(world.node.calls).toEqual([]);
});

test.each([
  [() => world.node.stop(), '502 网关错误：无法连接被控节点', '连接被拒绝'],
  [() => database.delete('nodes', 1), '502 节点不存在或无地址', '节点 1 不存在或无地址'],
  [clearIdentity, '502 副本端尚未完成同步', '副本端尚未完成同步'],
])('an upload that cannot be passed on is answered and logged (%#)', async (prepare, answer, reason) => {
  const { open, localPort } = await proxyTo(() => {});
  await prepare();
  const upload = open({ method: 'PUT', path: '/file', headers: { connection: 'keep-alive' } });
  const [[reply]] = await Promise.all([
    once(upload, 'response'),
    once(upload.end(Buffer.alloc(20_000_000)), 'finish'),
  ]);
  expect(await summaryOf(reply)).toContain(answer);
  expect(world.log).toEqual([
    expect.stringContaining(`转发失败 127.0.0.1:${localPort} PUT /file: ${reason}`),
  ]);
});

test('a node that stays silent gives 504', async () => {
  const pool = watchPool();
  const { ask } = await proxyTo(() =>
    pool()
      .find(({ timeout }) => timeout === PROXY_TIMEOUT)!
      .emit('timeout'),
  );
  expect(await summaryOf(await ask())).toBe('504 网关超时：被控节点响应超时');
  expect(world.log).toEqual([expect.stringContaining('请求被控节点超时')]);
});

test('a reply that the node breaks off never looks whole', async () => {
  const { ask } = await proxyTo((_request, response) => response.write('half'));
  const reply = await ask();
  world.node.disconnect();
  await expect(text(reply)).rejects.toThrow('aborted');
  expect(world.log).toEqual([expect.stringContaining('转发中断(响应已开始)')]);
});

test('an HTTP/1.0 client gets a plain body, and a reset where it breaks off', async () => {
  const { localPort } = await proxyTo(({ url }, response) => {
    response.write('streamed');
    if (url === '/whole') response.end();
  });
  function get(path: string): Socket {
    const client = connect(localPort, '127.0.0.1');
    client.write(`GET ${path} HTTP/1.0\r\n\r\n`);
    return client;
  }
  expect(await text(get('/whole'))).toMatch(/\r\n\r\nstreamed$/);
  const half = get('/half').on('data', () => world.node.disconnect());
  await expect(once(half, 'end')).rejects.toThrow('ECONNRESET');
});

test('abandoned requests free the pool, also those that still wait for it', async () => {
  const downloads: ServerResponse[] = [];
  const { ask, open } = await proxyTo(({ url }, response) => {
    if (url !== '/download') return response.end(url);
    downloads.push(response.on('close', () => downloads.pop()));
    response.flushHeaders();
  });
  const replies = await Promise.all(
    Array.from({ length: MAX_SOCKETS_PER_HOST }, () => ask({ path: '/download' })),
  );
  const waiting = open({ path: '/waiting', headers: { expect: '100-continue' } }).end();
  await once(waiting, 'continue');
  waiting.destroy();
  // A request that the proxy answers itself comes after the close.
  await ask({ path: '/..' });
  replies.forEach((reply) => reply.destroy());

  expect(await summaryOf(await ask({ path: '/next' }))).toBe('200 /next');
  await expect.poll(() => downloads).toEqual([]);
  expect(world.node.calls.filter(({ path }) => path.endsWith('/waiting'))).toEqual([]);
  expect(world.log).toEqual([expect.stringContaining('请求路径无效')]);
});

test('one connection serves request after request until the certificate changes or the forward stops', async () => {
  const pool = watchPool();
  const { ask, localPort } = await proxyTo(({ url }, response) =>
    url === '/endless' ? response.flushHeaders() : response.end(),
  );
  const closed = () => pool().map(({ destroyed }) => destroyed);
  for (let count = 0; count < 5; count++) await text(await ask());
  expect(closed()).toEqual([false]);

  const { caCert, cert, key } = world.fleet.identity;
  installIdentity({ caCert, syncCert: `${cert}\n`, syncKey: key });
  const endless = await ask({ path: '/endless' });
  expect(closed()).toEqual([true, false]);

  await Promise.all([expect(text(endless)).rejects.toThrow(), relaylineManager.stop(localPort)]);
  expect(closed()).toEqual([true, true]);
  expect(world.log).toEqual([]);
});
