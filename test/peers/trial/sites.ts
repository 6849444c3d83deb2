/*
 * Fills a node and the L2 master with sites and certificates. Site records are added directly to
 * the peers, whereas certificates go through the console's API: the page generates the self-signed
 * ones, and a request then delivers them. The node's part runs first, and the L2 part waits for
 * its certificate task before it adds sites.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import type { HttpForwardOptions } from '@bridge/transport';
import { placeIn } from '../fleet/data-root';
import type { FleetPeer } from '../fleet/peer';

/**
 * Site records hold lists and nested settings as JSON text, so these values are encoded before
 * `add`.
 */
const json = JSON.stringify;

const MODERATE_LIMIT = {
  enabled: true,
  site: 4000,
  ip: 100,
  pow_trigger: 1000,
  pow_unverified_limit: 10,
  pow_difficulty: 18,
  pow_window: '10m',
  pow_protection: '10m',
};

async function selfSigned(page: Page, name: string, host: string, days: number) {
  // The page returns `pem` and `key`, while both upload requests expect `cert_pem` and `key_pem`.
  const { pem, key } = await page.evaluate((given) => api.certificateSelfSigned(given), { name, host, days });
  return { cert_pem: pem, key_pem: key };
}

/** The first three are the sites of the stand-in's traffic report. */
async function installNodeSites(page: Page, nodeId: number, { sites, root }: FleetPeer): Promise<void> {
  sites.add({
    domains: json(['www.example.com', 'example.com']),
    https_enabled: true,
    port: 443,
    blacklist: json(['^/admin/.*', '\\.env$']),
    redirects: json([{ path: '/blog/*', url: 'https://blog.example.com{uri}', code: 301 }]),
  });
  // Kept because its id is needed for the certificate path below.
  const shop = sites.add({
    domains: json(['shop.example.com']),
    https_enabled: true,
    https_auto: false,
    port: 443,
    routes: json([{ path: '/*', backend: 'http://127.0.0.1:8080' }]),
    rate_limit: json(MODERATE_LIMIT),
  });
  // Uses a list of two backends where the shop names a single one, so both forms of a route occur.
  sites.add({
    domains: json(['api.example.com']),
    routes: json([{ path: '/api/*', backends: ['http://10.0.0.11:3000', 'http://10.0.0.12:3000'] }]),
  });
  sites.add({ domains: json(['old.example.com']), enabled: false });

  for (const { id, domains } of sites.all()) {
    const folder = placeIn(root, `/caddy/website/${id}`);
    mkdirSync(folder, { recursive: true });
    writeFileSync(join(folder, 'index.html'), `<h1>${JSON.parse(domains)[0]}</h1>\n`);
  }

  const body = await selfSigned(page, '商城', 'shop.example.com', 365);
  const request = { method: 'PUT', path: `/caddy/sites/${shop.id}/cert`, body };
  // `evaluate` passes only one argument to the page, so the two values travel as a tuple.
  await page.evaluate(([nodeId, request]) => api.transportHttp(nodeId, request), [nodeId, request] as const);
  // Comes after the last site and the certificate, so that both values agree when the installation
  // ends.
  sites.applied = sites.changes;
}

async function installEdgeSites(page: Page, { sites, tasks }: FleetPeer): Promise<void> {
  const post = (path: string, body: HttpForwardOptions['body']) =>
    page.evaluate((request) => api.l2Http(request), { method: 'POST', path, body });
  await post('/cert/upload', {
    name: '文档站',
    ...(await selfSigned(page, '文档站', 'docs.example.org', 90)),
  });

  // An `aliyun-key` credential must already be in the console; without one the list is empty and
  // reading `id` fails.
  const [credential] = await page.evaluate(() => api.credentialSimpleList('aliyun-key'));
  await post('/cert/apply', { name: '泛域名', domains: ['*.example.com'], credential_id: credential!.id });
  // Checks the newest task every 100 ms. The loop ends when the task stops running, whether it
  // succeeded or failed.
  while (tasks.all().at(-1)?.status === 'running') await wait(100);

  sites.add({ domains: json(['docs.example.org']), https_enabled: true, cert_id: 1, spa: true });
  sites.add({ domains: json(['cdn.example.com']), content_url: 'https://example.com/site.zip' });
}

/** Gives a node and the L2 master some sites, and the desktop and the L2 master some certificates. */
export async function installSites(
  page: Page,
  nodeId: number,
  node: FleetPeer,
  l2: FleetPeer,
): Promise<void> {
  await installNodeSites(page, nodeId, node);
  await installEdgeSites(page, l2);
}
