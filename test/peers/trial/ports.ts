/*
 * Serves a small page on loopback, lists its port in the node's Relayline whitelist beside a
 * disabled entry, and then installs, enables and fills the firewall through the console's API.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { FleetPeer } from '../fleet/peer';

const ADMIN_PAGE = '<title>试用后台</title><h1>试用后台</h1><p>这个页面经 Relayline 转发而来。</p>';

/** Gives a node a running firewall with some rules, and a web page in its Relayline whitelist. */
export async function installPorts(page: Page, nodeId: number, node: FleetPeer): Promise<void> {
  const admin = createServer((_request, response) =>
    response.setHeader('content-type', 'text/html; charset=utf-8').end(ADMIN_PAGE),
  );
  // Port 0 lets the system pick a free port, which can be read only once the server listens.
  // `unref` keeps this server from holding the process open.
  await once(admin.listen(0, '127.0.0.1').unref(), 'listening');
  node.relayline.allow((admin.address() as AddressInfo).port, { name: '试用后台' });
  node.relayline.allow(3306, { name: 'MySQL', enabled: false });

  const post = (path: string, body?: object) =>
    page.evaluate(({ nodeId, ...request }) => api.transportHttp(nodeId, request), {
      nodeId,
      method: 'POST',
      path,
      body,
    });
  await post('/firewall/install');
  // Enabling waits until the newest task is no longer running.
  while (node.tasks.all().at(-1)?.status === 'running') await wait(100);
  await post('/firewall/enable');
  await post('/firewall/rules', { port: '8000:8100', proto: 'udp', source: '10.0.0.0/8' });
}
