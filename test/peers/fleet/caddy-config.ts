/*
 * Checks the backends of enabled sites and the configured IP ranges, and throws at the first wrong
 * value. It stores nothing: returning normally is the whole sign of acceptance.
 */
import { isIP } from 'node:net';
import { Refusal } from './routes';
import type { Sites } from './site-store';

const BACKEND = /^(?:(\w+):\/\/)?(?:\[[^\]]+\]|[^\s:/?#,]+)(?::(\d+))?$/;
const FOREIGN_PORT: Record<string, string> = { http: '443', https: '80' };

function refuseBackend(address: string): void {
  const [isAddress, scheme = '', port] = BACKEND.exec(address) ?? [];
  if (!isAddress)
    throw new Refusal(`URLs for proxy upstreams only support scheme, host, and port: ${address}`);
  if (port && port === FOREIGN_PORT[scheme])
    throw new Refusal(`upstream address has conflicting scheme and port: ${address}`);
}

function refuseRange(range: unknown): void {
  const [address = '', bits = '0', ...rest] = String(range).split('/');
  const most = { 4: 32, 6: 128 }[isIP(address)] ?? -1;
  if (rest.length || !/^\d+$/.test(bits) || Number(bits) > most)
    throw new Refusal(`invalid IP address or CIDR: ${range}`);
}

/** Throws as Caddy does: one wrong value, and it goes on with all of its former configuration. */
export function loadIntoCaddy({ all, config }: Sites): void {
  for (const { enabled, routes } of all()) {
    if (!enabled) continue;
    for (const { backend, backends = [] } of JSON.parse(routes))
      [backend, ...backends].filter(Boolean).forEach(refuseBackend);
  }
  [config.ip_blacklist, config.cdn?.trusted_proxies ?? []].flat().forEach(refuseRange);
}
