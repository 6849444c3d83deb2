/*
 * Sends requests through the real HTTPS client to in-process nodes and checks both what the node
 * received and what the caller gets back. Node 1 serves nearly every test, with answers and faults
 * set per path, so a test that leaves a fault behind changes the ones after it. Other peers are
 * reached by inserting a row with an id of their own into the database. Connections stay pooled
 * between tests, and the last test replaces the console's identity.
 */
import { once } from 'node:events';
import { createServer, type AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, onTestFinished, test, vi } from 'vitest';
import { smallAuthority } from '../../test/peers/fleet/certificates';
import { startFleet } from '../../test/peers/fleet/in-process';
import { startPeer, type FleetPeer } from '../../test/peers/fleet/peer';
import { good } from '../../test/peers/fleet/routes';
import { startRelay } from '../../test/peers/relay';
import { installIdentity } from '../certificate/replica-identity';
import { database } from '../core/database';
import { closeIdleConnections } from './exchange';
import { toTransportResult } from './forward';
import { forwardRequest, streamRequest } from './request';

vi.mock('electron', () => import('../../test/electron-stub'));

let fleet: Awaited<ReturnType<typeof startFleet>>;
let node: FleetPeer;
beforeAll(async () => {
  fleet = await startFleet();
  node = await fleet.startNode(1);
});
afterAll(() => fleet.stop());

// Leading slashes shrink to one and the query stays as it is. The "#" must become %23: read as
// part of a URL, it would start a fragment and cut off "1/stats".
test.each([
  ['tasks', '/tasks'],
  ['///tasks?a=1&b=?', '/tasks?a=1&b=?'],
  ['/containers/甲 乙#1/stats', '/containers/%E7%94%B2%20%E4%B9%99%231/stats'],
])('asks %s as %s', async (path, asked) => {
  await forwardRequest(1, { path });
  expect(node.calls.at(-1)!.path).toBe(asked);
});

test('sends a body with its type and length, and no header that belongs to the connection', async () => {
  node.answer('POST /echo', ({ body, request }) => ({ body, headers: request.headers }));
  const send = async (options: object) =>
    JSON.parse((await forwardRequest(1, { method: 'POST', path: '/echo', ...options })).body);

  // Both connection headers differ in case from the filter's names and must still be dropped.
  const sent = await send({
    body: { 名: '值' },
    headers: { Host: 'elsewhere', 'Content-Length': '1', 'X-A': 'b' },
  });
  expect(sent.body).toEqual({ 名: '值' });
  // The length counts UTF-8 bytes: seven ASCII characters and two of three bytes each make 13.
  expect(sent.headers).toMatchObject({
    host: node.address,
    'content-type': 'application/json',
    'content-length': '13',
    'x-a': 'b',
  });
  // An empty string is still a body, so it has a length, but with no bytes there is nothing to
  // give a type to.
  const empty = await send({ body: '' });
  expect(empty.headers).toMatchObject({ 'content-length': '0' });
  expect(empty.headers).not.toHaveProperty('content-type');
  const typed = await send({
    body: new Uint8Array([1, 2, 3]),
    headers: { 'Content-Type': 'application/zip' },
  });
  expect(typed.headers).toMatchObject({ 'content-length': '3', 'content-type': 'application/zip' });
});

test('answers every status; only JSON becomes a value', async () => {
  // JSON by its header but without any text: toTransportResult reads that as null instead of
  // failing to parse it.
  node.answer('GET /empty', ({ response }) => response.setHeader('content-type', 'application/json').end());
  node.faults.set('/version', { missing: true });
  const old = toTransportResult(await forwardRequest(1, { path: '/version' }));
  node.faults.clear();

  // The 404 is a result and not an error. Its text is not JSON, so it stays base64.
  expect(old).toMatchObject({ status: 404, body: Buffer.from('404 page not found\n').toString('base64') });
  expect(toTransportResult(await forwardRequest(1, { path: '/empty' }))).toMatchObject({
    status: 200,
    body: null,
  });
  const broken = { status: 200, headers: { 'content-type': 'application/json' }, body: '<html>' };
  expect(() => toTransportResult(broken)).toThrow('应答不是有效的 JSON');
});

test('fails when the connection is cut in the middle, or stays idle too long', async () => {
  node.faults.set('/log/list', { cut: true });
  node.faults.hold('/tasks');
  await expect(forwardRequest(1, { path: '/log/list?d=0' })).rejects.toThrow(/^请求节点 1 失败: 连接中断/);
  await expect(forwardRequest(1, { path: '/tasks', timeout: 50 })).rejects.toThrow('请求节点 1 超时');
  // A held /tasks would otherwise stall the later tests that ask node 1 for it.
  node.faults.clear();
  await expect(forwardRequest(2, {})).rejects.toThrow('节点 2 不存在或无地址');
});

test('gives up at its limit on a frozen node, which accepts the connection and never speaks', async () => {
  // Closing a server leaves its open sockets alone, so each is destroyed when the test ends.
  const frozen = createServer((socket) => onTestFinished(() => void socket.destroy())).listen(0, '127.0.0.1');
  await once(frozen, 'listening');
  const address = `127.0.0.1:${(frozen.address() as AddressInfo).port}`;
  database.insert('nodes', { id: 40, type: '1', address });
  // Must come before the request, whose limit has to be set on the fake clock. Network events
  // still run in real time. A socket's own idle timer is internal to Node and does not follow this
  // clock, so it is the handshake limit that fires here.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => {
    vi.useRealTimers();
    frozen.close();
  });

  const request = forwardRequest(40, { path: '/tasks', timeout: 180_000 });
  // Once the server has seen the connection, the limit is running. Moving the clock earlier could
  // pass before there is a timer to fire.
  await once(frozen, 'connection');
  vi.advanceTimersByTime(180_000);
  await expect(request).rejects.toThrow('请求节点 40 超时');
});

test('gives a slow answer its time on a connection that was about to be closed', async () => {
  node.answer('GET /brief', ({ response }) => {
    // The agent takes this hint as the idle limit of the pooled socket, at most 2 seconds. The
    // next answer takes 2.5, so it arrives only because exchange sets the request's own limit on
    // the reused socket.
    response.setHeader('keep-alive', 'timeout=2');
    return {};
  });
  node.faults.set('/tasks', { delay: 2500 });
  await forwardRequest(1, { path: '/brief' });
  expect((await forwardRequest(1, { path: '/tasks' })).status).toBe(200);
  node.faults.clear();
});

test('a reply that never ends fails alone, and its connection ends', async () => {
  let closed = false;
  node.answer('GET /large', ({ response }) => {
    response
      .writeHead(200, { 'content-type': 'application/octet-stream' })
      .on('close', () => (closed = true));
    const piece = Buffer.alloc(2 ** 20);
    // Each finished write starts the next; the error after the connection closes ends the chain.
    const more = (error?: Error | null) => error || response.write(piece, more);
    more();
  });
  await expect(forwardRequest(1, { path: '/large' })).rejects.toThrow('应答过大，超过 16 MB');
  await expect.poll(() => closed).toBe(true);
  expect((await forwardRequest(1, { path: '/version' })).status).toBe(200);
});

// 400 000 zeros pass the limit of 300 000 values with their commas alone. Commas and brackets
// inside strings do not count, however many. 20 MB is over the usual 16 but fits /text, and 50 000
// rows of five members make about 300 000 values, which /file-list allows.
test.each([
  ['/containers', Array(400_000).fill(0), '应答过大，条目过多'],
  ['/containers', Array(10).fill({ name: ',[{"\\'.repeat(100_000) }), 200],
  ['/containers/web/logs', { logs: '{"level":"info"},\n'.repeat(600_000) }, 200],
  ['/text?path=/', { content: 'x'.repeat(20 * 2 ** 20) }, 200],
  ['/file-list?path=/', Array(50_000).fill({ name: 'a', type: 'f', size: 1, mode: '0', owner: 'r' }), 200],
])('a reply of %s is judged by its path and its values (%#)', async (path, data, outcome) => {
  node.answer(`GET ${path.split('?')[0]}`, () => good(data));
  const answered = forwardRequest(1, { path }).then(
    ({ status }) => status,
    (error: Error) => error.message,
  );
  expect(await answered).toEqual(typeof outcome === 'string' ? expect.stringContaining(outcome) : outcome);
});

test('replies that pages request by themselves stay small', async () => {
  // A node of its own, since the other tests need a normal /version from node 1.
  const flooding = await fleet.startNode(3);
  for (const path of ['/system', '/version', '/system/disks'])
    flooding.answer(`GET ${path}`, () => 'x'.repeat(2 * 2 ** 20));
  // The limit is looked up after the path is normalised, so a doubled slash or a query does not
  // lead to the larger one. /system/disks is a different path and gets the usual 16 MB.
  for (const path of ['/system', '//version?full=1'])
    await expect(forwardRequest(3, { path }), path).rejects.toThrow('应答过大，超过 1 MB');
  expect((await forwardRequest(3, { path: '/system/disks' })).status).toBe(200);
});

test('fails when the node switches protocols', async () => {
  node.answer('GET /switch', ({ response }) => {
    response.writeHead(101, { connection: 'Upgrade', upgrade: 'websocket' }).end();
  });
  await expect(forwardRequest(1, { path: '/switch' })).rejects.toThrow(/^请求节点 1 失败: .*HTTP 101/);
});

test('only a GET is repeated when the node has closed the idle connection', async () => {
  const served = new WeakSet<object>();
  const asked: string[] = [];
  // Answers the first request on a connection and cuts the second, as if the node had dropped the
  // idle connection just then.
  const oncePerConnection = ({
    request,
  }: {
    request: { method?: string; socket: { destroy(): unknown } };
  }) => {
    asked.push(request.method!);
    if (served.has(request.socket)) request.socket.destroy();
    served.add(request.socket);
    return {};
  };
  node.answer('GET /once', oncePerConnection);
  node.answer('POST /once', oncePerConnection);

  await forwardRequest(1, { path: '/once' });
  expect((await forwardRequest(1, { path: '/once' })).status).toBe(200);
  await forwardRequest(1, { method: 'POST', path: '/once' });
  await expect(forwardRequest(1, { method: 'POST', path: '/once' })).rejects.toThrow('连接中断');
  // The second GET is cut and sent again on a fresh connection, which makes three. The second POST
  // is cut and stays failed, because the node may already have acted on it.
  expect(asked).toEqual(['GET', 'GET', 'GET', 'POST', 'POST']);
});

test('requests share a connection, and waking up closes only those that are idle', async () => {
  const relay = await startRelay(node.port);
  onTestFinished(() => relay.stop());
  // The relay's port makes a new address and so a new pool entry: no connection from earlier tests
  // is counted.
  database.insert('nodes', { id: 9, type: '1', address: `127.0.0.1:${relay.port}` });
  for (let count = 0; count < 10; count++) await forwardRequest(9, { path: '/version' });
  expect(relay.accepted()).toBe(1);

  const { release } = node.faults.hold('/tasks');
  const running = forwardRequest(9, { path: '/tasks' });
  // The held request occupies the shared connection, so this one opens a second, which is idle
  // once the reply has been read.
  await forwardRequest(9, { path: '/version' });
  expect(relay.openConnections()).toBe(2);
  closeIdleConnections();
  await expect.poll(() => relay.openConnections()).toBe(1);
  void release();
  expect((await running).status).toBe(200);
});

test('streams a reply and ends it when aborted', async () => {
  let ended = false;
  node.answer('GET /endless', ({ response }) => {
    response.write('first');
    response.on('close', () => (ended = true));
  });
  const controller = new AbortController();
  const { status, stream } = await streamRequest(1, { path: '/endless', signal: controller.signal });
  expect(status).toBe(200);
  // The head has arrived by now, so aborting has to destroy the reply itself; that is what makes
  // reading it fail.
  stream.once('data', () => controller.abort());
  await expect(stream.toArray()).rejects.toMatchObject({ name: 'AbortError' });
  await expect.poll(() => ended).toBe(true);
});

test('reaches a node by its IPv6 address', async () => {
  await fleet.startNode(6, { host: '::1' });
  expect((await forwardRequest(6, { path: '/version' })).status).toBe(200);
});

test('talks only to peers with a certificate of its authority for their address, and only with its own', async () => {
  const foreign = await smallAuthority();
  // Right address, wrong authority; the next peer has the right authority but a certificate for
  // another address.
  const impostor = await startPeer('node', await foreign.serverCertificate('127.0.0.1'));
  const elsewhere = await startPeer('node', await fleet.serverCertificate('10.0.0.1'));
  database.insert('nodes', { id: 7, type: '1', address: impostor.address });
  database.insert('nodes', { id: 8, type: '1', address: elsewhere.address });
  await expect(forwardRequest(7, {})).rejects.toThrow('对方证书不是本控制台签发的');
  await expect(forwardRequest(8, {})).rejects.toThrow('对方证书与地址不符');

  // A console with somebody else's certificate that trusts the node all the same.
  const { cert, key } = foreign.identity;
  // The pool tells connections apart by certificate too, so the next request has to make a new
  // handshake instead of using one opened with the old identity. Nothing puts that identity back,
  // so tests that need node 1 belong above this one.
  installIdentity({ caCert: fleet.identity.caCert, syncCert: cert, syncKey: key });
  const before = node.calls.length;
  await expect(forwardRequest(1, {})).rejects.toThrow('请求节点 1 失败: ');
  // The node turned the connection down before any request reached its routes.
  expect(node.calls).toHaveLength(before);
  await Promise.all([impostor.stop(), elsewhere.stop()]);
});
