/*
 * Opens a streamed reply, a WebSocket and a tunnel to an in-process node and checks what each asks
 * of its socket. No link is cut: the proof is the arguments of setKeepAlive, which the spy records
 * while the real method still runs.
 */
import { Socket } from 'node:net';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startFleet } from '../../test/peers/fleet/in-process';
import { requestTunnel } from '../relayline/agent-tunnel';
import { nodePeer } from './address';
import { exchange } from './exchange';
import { createWsConnection } from './socket';

vi.mock('electron', () => import('../../test/electron-stub'));

let fleet: Awaited<ReturnType<typeof startFleet>>;
beforeAll(async () => {
  fleet = await startFleet();
  const node = await fleet.startNode(1);
  node.talk('/echo', () => {});
});
afterAll(() => fleet.stop());

test.each([
  [
    'a streamed reply',
    async () => void (await exchange(await nodePeer(1), { method: 'GET', path: '/version' })),
  ],
  ['a WebSocket', () => new Promise<void>((open) => createWsConnection(1, '/echo').on('open', open))],
  ['a tunnel', async () => void (await requestTunnel(await nodePeer(1), AbortSignal.timeout(5000)))],
])('the system notices when the other end of %s has gone', async (_what, connect) => {
  const probes = vi.spyOn(Socket.prototype, 'setKeepAlive');
  await connect();
  // The last recorded call counts, as earlier ones may be there too; 15 000 is PROBE_AFTER_MS.
  expect(probes.mock.calls.at(-1)).toEqual([true, 15_000]);
});
