import { EventEmitter } from 'node:events';
import { ipcMain, type WebContents } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { TransportWsEvent } from '@bridge/transport';
import { startFleet } from '../../test/peers/fleet/in-process';
import type { FleetPeer } from '../../test/peers/fleet/peer';
import { eventFrom } from '../../test/request';
import { dialAgentWs } from './agent-socket';
import { closeSocket, openSocket, sendToSocket } from './window-sockets';

vi.mock('electron', () => import('../../test/electron-stub'));

let fleet: Awaited<ReturnType<typeof startFleet>>;
let node: FleetPeer;
beforeAll(async () => {
  fleet = await startFleet();
  node = await fleet.startNode(1);
  node.talk('/echo', (socket) =>
    socket.on('message', (data, isBinary) => socket.send(data, { binary: isBinary })),
  );
  node.talk('/bye', (socket) => socket.close(4001, '空闲过久'));
});
afterAll(() => fleet.stop());

/** A busy machine needs its time. */
const soon = (check: () => void) => vi.waitFor(check, 15_000);

/** A window's page that keeps what it is told. */
function openPage() {
  const heard: TransportWsEvent[] = [];
  const page = Object.assign(new EventEmitter(), {
    isDestroyed: () => false,
    send(channel: string, ...payload: unknown[]) {
      // Messages come in bundles.
      const told = channel === 'flow' ? (payload.at(-1) as unknown[][]) : [payload];
      heard.push(...told.map((event) => event.at(-1) as TransportWsEvent));
    },
  });
  return { page: page as unknown as WebContents, heard };
}

test('a page talks over a connection that it knows by its first event', async () => {
  const { page, heard } = openPage();
  openSocket(page, 1, '//echo?rows=24');
  const { connId } = heard[0]!;
  expect(heard).toEqual([{ connId, event: 'created', nodeId: 1, subpath: '//echo?rows=24' }]);
  sendToSocket(connId, '太早');
  await soon(() => expect(heard).toHaveLength(2));
  sendToSocket(connId, '你好');
  sendToSocket(connId, { type: 'resize' });
  await soon(() => expect(heard).toHaveLength(4));
  expect(heard.slice(1)).toEqual([
    { connId, event: 'open' },
    { connId, event: 'message', data: '你好' },
    { connId, event: 'message', data: '{"type":"resize"}' },
  ]);
  closeSocket(connId);
  await soon(() => expect(node.openSockets()).toBe(0));
  expect(heard).toHaveLength(4);
});

test.each([{ binary: false }, { binary: true }])(
  'output in pieces arrives whole, and what is no text ends nothing: %j',
  async (kind) => {
    node.talk('/pieces', (socket) => {
      for (const byte of [...Buffer.from('你好😀'), 0xff, 0x21]) socket.send(Buffer.of(byte), kind);
    });
    const { page, heard } = openPage();
    openSocket(page, 1, '/pieces');
    const text = () => heard.map((event) => (event.event === 'message' ? event.data : '')).join('');
    await soon(() => expect(text()).toBe('你好😀�!'));
    closeSocket(heard[0]!.connId);
    await soon(() => expect(node.openSockets()).toBe(0));
  },
);

test('a node waits with its output until the page has shown what it got', async () => {
  const MB = 2 ** 20;
  const whole = 16 * MB;
  node.talk('/flood', (socket) => {
    for (let sent = 0; sent < whole; sent += MB / 16) socket.send('y\n'.repeat(MB / 32));
  });
  const { page, heard } = openPage();
  openSocket(page, 1, '/flood');
  const shown = () =>
    heard.reduce((sum, event) => sum + (event.event === 'message' ? event.data.length : 0), 0);
  await soon(() => expect(shown()).toBeGreaterThan(0));
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(shown()).toBeLessThan(MB);

  const [, done] = vi.mocked(ipcMain.on).mock.calls.at(-1)!;
  let told = 0;
  await vi.waitFor(
    () => {
      done(eventFrom(page), shown() - told);
      told = shown();
      expect(told).toBe(whole);
    },
    { timeout: 20_000, interval: 1 },
  );
  closeSocket(heard[0]!.connId);

  openSocket(page, 1, '/flood');
  await soon(() => expect(shown()).toBeGreaterThan(whole));
  closeSocket(heard.at(-1)!.connId);
  await soon(() => expect(node.openSockets()).toBe(0));
});

test('a page hears why a connection ended', async () => {
  const { page, heard } = openPage();
  openSocket(page, 1, '/bye');
  await soon(() => expect(heard.at(-1)).toMatchObject({ event: 'close', code: 4001, reason: '空闲过久' }));
  openSocket(page, 1, '/nothing-here');
  await soon(() => expect(heard.slice(-2).map(({ event }) => event)).toEqual(['error', 'close']));
  expect(heard.at(-2)).toMatchObject({ message: expect.stringMatching(/^对方不提供此连接.*404/) });
  openSocket(page, 99, '/echo');
  openSocket(page, 'x', '/echo');
  expect(heard.at(-1)!.event).toBe('close');
});

test('the connections of a page go with it', async () => {
  const { page } = openPage();
  const { page: other } = openPage();
  for (const owner of [page, page, page, other]) openSocket(owner, 1, '/echo');
  await soon(() => expect(node.openSockets()).toBe(4));
  page.emit('did-navigate');
  await soon(() => expect(node.openSockets()).toBe(1));
  openSocket(page, 1, '/echo');
  await soon(() => expect(node.openSockets()).toBe(2));
  page.emit('destroyed');
  await soon(() => expect(node.openSockets()).toBe(1));
  other.emit('render-process-gone');
  await soon(() => expect(node.openSockets()).toBe(0));
});

test('bytes written before the socket opens arrive first, in their order', async () => {
  const socket = dialAgentWs(1, 'echo');
  const heard: Buffer[] = [];
  socket.on('data', (bytes) => heard.push(bytes));
  socket.on('connect', () => socket.write(Buffer.from([3])));
  socket.write(Buffer.from([1]));
  socket.write(Buffer.from([2]));
  await soon(() => expect(Buffer.concat(heard)).toEqual(Buffer.from([1, 2, 3])));

  const closed = vi.fn();
  socket.on('close', closed);
  socket.destroy();
  await soon(() => expect(node.openSockets()).toBe(0));
  expect(closed).not.toHaveBeenCalled();
});
