/*
 * Compares a request through the console's own forwardRequest with the same request made by Node's
 * HTTPS client. Both go to one node, over connections that stay open, and the console's way may
 * take at most 1.3 times as long. Each round takes the median of 400 requests per way, and the
 * figures are the medians of five rounds.
 */
import { Agent, get } from 'node:https';
import { text } from 'node:stream/consumers';
import { vi } from 'vitest';
import { startFleet } from '../peers/fleet/in-process';
import { figure, ms } from './figure';
import { median } from './median';

// The main process code is imported only inside run, and gets the stub wherever it asks for
// electron.
vi.mock('electron', () => import('../electron-stub'));

export const name = '请求节点';

const ROUNDS = 5;
const REQUESTS = 400;

async function timeOfOne(request: () => Promise<unknown>): Promise<number> {
  const times: number[] = [];
  for (let count = 0; count < REQUESTS; count++) {
    const began = performance.now();
    await request();
    times.push(performance.now() - began);
  }
  return median(times);
}

export async function run() {
  const { forwardRequest } = await import('../../main/transport/request');
  const fleet = await startFleet();
  const node = await fleet.startNode(1);
  const { key, cert, caCert: ca } = fleet.identity;
  // With keepAlive only the first request pays for the TLS handshake, and one among 400 does not
  // move the median.
  const agent = new Agent({ keepAlive: true, key, cert, ca });
  const bareRequest = () =>
    new Promise((resolve, reject) => {
      // Resolving with the promise of the text makes the request last until the whole body has
      // been read.
      get({ host: '127.0.0.1', port: node.port, path: '/version', agent }, (reply) =>
        resolve(text(reply)),
      ).on('error', reject);
    });
  const ownRequest = () => forwardRequest(1, { path: '/version' });

  const bare: number[] = [];
  const own: number[] = [];
  // Both take their turns, so that a busy moment of the machine meets both.
  for (let round = 0; round < ROUNDS; round++) {
    bare.push(await timeOfOne(bareRequest));
    own.push(await timeOfOne(ownRequest));
  }
  // Closes the connections kept open before their server stops.
  agent.destroy();
  await fleet.stop();
  return {
    '一次请求（连接已打开）': ms(median(own)),
    '同样的请求，直接用 Node 的 HTTPS 客户端': ms(median(bare)),
    两者之比: figure(median(own) / median(bare), '', { atMost: 1.3 }),
  };
}
