import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { connect, createServer, Socket } from 'node:net';
import { buffer, text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { withForwards } from '../../test/forwards';
import { clearIdentity } from '../certificate/replica-identity';
import { database } from '../core/database';
import { TUNNEL_CONNECT_TIMEOUT } from './agent-tunnel';
import { relaylineManager } from './manager';
import { TUNNEL_IDLE_TIMEOUT } from './tunnel';

vi.mock('electron', () => import('../../test/electron-stub'));

const world = withForwards();
const echo = (socket: Socket) => socket.pipe(socket);

async function tunnelTo(service: (socket: Socket) => void) {
  const ports = await world.forward('tunnel', createServer({ allowHalfOpen: true }, service));
  return { ...ports, dial: () => connect(ports.localPort, '127.0.0.1').on('error', () => {}) };
}

const closeOf = (socket: Socket) => new Promise((resolve) => socket.resume().on('close', resolve));

/** Returns the sockets that are given a time limit from now on. */
function watchLimits(): (limit: number) => Socket[] {
  const spy = vi.spyOn(Socket.prototype, 'setTimeout');
  onTestFinished(() => spy.mockRestore());
  return (limit) =>
    (spy.mock.contexts as Socket[]).filter((_socket, call) => spy.mock.calls[call]![0] === limit);
}

test('a client that speaks first and ends its half gets its whole answer', async () => {
  const { dial } = await tunnelTo((socket) => {
    const pieces: Buffer[] = [];
    socket
      .on('data', (piece: Buffer) => pieces.push(piece))
      .on('end', () => socket.end(Buffer.concat(pieces)));
  });
  const sent = randomBytes(2_000_000);
  expect((await buffer(dial().end(sent))).equals(sent)).toBe(true);
  await expect.poll(world.node.relayline.openTunnels).toBe(0);
  expect(world.log).toEqual([]);
});

test("the end of an answer that is still unwritten when the agent's side closes reaches the client", async () => {
  const limits = watchLimits();
  const { dial } = await tunnelTo((socket) => {
    socket.write('begin');
    socket.resume().on('end', () => socket.end('end'));
  });
  const client = dial();
  await once(client, 'readable');
  const [upstream, local] = limits(TUNNEL_IDLE_TIMEOUT) as [Socket, Socket];
  // As when the system's buffers are full.
  const write = local._write.bind(local);
  local._write = (...piece) =>
    upstream.closed ? write(...piece) : upstream.once('close', () => write(...piece));
  expect(await text(client.end())).toBe('beginend');
});

test('an agent that has forgotten the port is told again, once', async () => {
  const { node } = world;
  const { dial } = await tunnelTo(echo);
  node.relayline.forgetTunnelPort();
  expect(await text(dial().end('early'))).toBe('early');
  expect(node.calls).toHaveLength(2);

  node.faults.set('/relayline/tunnel', { refuse: '端口未配置', status: 503 });
  expect(await text(dial())).toContain('HTTP/1.1 503 Tunnel Rejected');
  expect(node.calls).toHaveLength(3);
});

test("a refusal reaches the client as an HTTP answer, and the forward's side closes too", async () => {
  const limits = watchLimits();
  const { dial, localPort, remotePort } = await tunnelTo(echo);
  world.node.faults.set('/relayline/tunnel', { refuse: '不允许' });
  const body = '{"success":false,"message":"不允许"}';
  expect(await text(dial().end('unread'))).toBe(
    'HTTP/1.1 403 Tunnel Rejected\r\nContent-Type: application/json; charset=utf-8\r\n' +
      `Connection: close\r\nContent-Length: 39\r\n\r\n${body}`,
  );
  expect(world.log).toEqual([
    `透明转发升级被拒 127.0.0.1:${localPort}→节点1:${remotePort}: HTTP 403 ${body}`,
  ]);
  await expect.poll(() => limits(TUNNEL_IDLE_TIMEOUT)[0]?.destroyed).toBe(true);
});

test.each([
  [() => world.node.stop(), /^透明转发连接失败 .*连接被拒绝/],
  [() => database.delete('nodes', 1), /^透明转发失败 .*节点不存在或无地址$/],
  [clearIdentity, /^透明转发连接失败 .*副本端尚未完成同步/],
])('a connection that gets no tunnel is closed and logged (%#)', async (prepare, line) => {
  const { dial } = await tunnelTo(echo);
  await prepare();
  await closeOf(dial());
  expect(world.log).toEqual([expect.stringMatching(line)]);
});

test('silence ends a handshake, and an established tunnel on both sides', async () => {
  const limits = watchLimits();
  const { dial } = await tunnelTo((socket) => socket.resume().write('hello'));
  const held = world.node.faults.hold('/relayline/tunnel');
  const unanswered = closeOf(dial());
  await held.reached;
  limits(TUNNEL_CONNECT_TIMEOUT).at(-1)!.emit('timeout');
  await unanswered;

  world.node.faults.clear();
  const idle = dial();
  await once(idle, 'data');
  limits(TUNNEL_IDLE_TIMEOUT)[0]!.emit('timeout');
  await expect(text(idle)).rejects.toThrow('ECONNRESET');
  expect(world.log).toEqual([expect.stringMatching(/隧道握手超时$/), expect.stringMatching(/空闲超时$/)]);
  await held.release();
});

test('a stop ends established tunnels and handshakes at once, without a complaint', async () => {
  const { node } = world;
  const { dial, localPort } = await tunnelTo(echo);
  const established = dial();
  established.write('hello');
  await once(established, 'data');
  const held = node.faults.hold('/relayline/tunnel');
  const closes = [established, dial()].map(closeOf);
  await held.reached;

  await relaylineManager.stop(localPort);
  await Promise.all([...closes, held.release()]);
  await expect.poll(node.relayline.openTunnels).toBe(0);
  expect(world.log).toEqual([]);
});
