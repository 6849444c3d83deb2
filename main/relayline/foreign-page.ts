import type { IncomingHttpHeaders } from 'node:http';
import { isIP } from 'node:net';

/** Without the brackets of an IPv6 address; undefined when the address names no host. */
const hostNameOf = (url: string) =>
  URL.canParse(url) ? new URL(url).hostname.replace(/^\[|\]$/g, '') : undefined;

const isLocalName = (name: string) => /(^|\.)localhost\.?$/.test(name);
const isLoopback = (name: string) => isLocalName(name) || /^127\.[\d.]+$/.test(name) || name === '::1';

/**
 * Whether a web page from elsewhere sends a request. The page's own name may have been made to lead to this machine, and
 * the service behind the forward cannot tell: it sees another Host.
 */
export function isFromForeignPage({ host, origin, ...headers }: IncomingHttpHeaders): boolean {
  if (host) {
    const name = hostNameOf(`http://${host}`) ?? '';
    if (!isIP(name) && !isLocalName(name)) return true;
  }
  // Sandboxed frames and local files have this origin too.
  if (origin === 'null') return headers['sec-fetch-site'] === 'cross-site';
  return /^https?:/i.test(origin ?? '') && !isLoopback(hostNameOf(origin!) ?? '');
}
