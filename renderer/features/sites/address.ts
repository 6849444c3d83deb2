import { toASCIIHost } from '@/lib/toASCIIHost';

/** Where a back end listens, as forms edit it. */
export interface BackendAddress {
  scheme: string;
  /** With the address's own path, as in "app/v1". An IPv6 address has no brackets here. */
  host: string;
  /** The host of the stored address. */
  givenHost?: string;
  /** Null while its box is empty. */
  port: number | null;
  /** The port that came with the stored address or one in the host's box. Any other is the operator's choice. */
  givenPort?: number;
}

/** The port of an address that names none. */
export const portOf = (scheme: string) => (scheme === 'https' ? 443 : 80);
const isStandard = (port: number | null) => port === 80 || port === 443;

function splitHostAndPort(text: string): [host: string, port?: string] {
  if (text.startsWith('[')) {
    const [, host = text, port] = /^\[([^\]]*)\](?::(.*))?/s.exec(text) ?? [];
    return [host, port];
  }
  const colon = text.lastIndexOf(':');
  return colon > 0 ? [text.slice(0, colon), text.slice(colon + 1)] : [text];
}

const splitPath = (text: string) => /^([^/?#]*)(.*)$/s.exec(text)!.slice(1) as [server: string, path: string];

/** More lenient than `URL`: whatever was stored must open in the drawer. */
function splitURL(text: string) {
  const schemeEnd = text.indexOf('://');
  const [server, path] = splitPath(schemeEnd > 0 ? text.slice(schemeEnd + '://'.length) : text);
  const [host, port = ''] = splitHostAndPort(server);
  return {
    scheme: schemeEnd > 0 ? text.slice(0, schemeEnd).toLowerCase() : 'http',
    host: host + path,
    port: Number(/^\d+/.exec(port)?.[0]) || undefined,
  };
}

export function parseBackendURL(text: string): BackendAddress {
  const { scheme, host, port = portOf(scheme) } = splitURL(text);
  return { scheme, host, givenHost: host, port, givenPort: port };
}

/** Empty without a host. */
export function composeBackendURL({ scheme, host, port }: BackendAddress): string {
  if (!host) return '';
  const [server, path] = splitPath(host);
  const bracketed = /^[^[]*:.*:/.test(server) ? `[${server}]` : server;
  return `${scheme}://${bracketed}${port === null ? '' : `:${port}`}${path}`;
}

/** A typed back end as the web server can reach it. All but a Chinese host stays, as there may be placeholders. */
export const withASCIIHost = (address: string) =>
  address
    .trim()
    .replace(/(?<=^|^\w+:\/\/)[^/:?#]*[^!-~][^/:?#]*/, toASCIIHost)
    .replace(/^((?:\w+:\/\/)?[^/?#]+)\/$/, '$1');

/** With more colons it is an IPv6 address, unless that has brackets. */
const ENDS_IN_PORT = /^(\[[^\]]*\]|[^:/?#]+):\d+(?=[/?#]|$)/;

/** An address that was typed as a whole, or with its port, goes into all its boxes. */
export function onHostChange(row: BackendAddress): void {
  // Its box was left without a change: what is stored stays as it is.
  if (row.host === row.givenHost) return;
  let typed: string;
  try {
    typed = withASCIIHost(row.host);
  } catch {
    // It stays in its box, and is refused when it is saved.
    return;
  }
  const url = ENDS_IN_PORT.test(typed) ? `${row.scheme}://${typed}` : typed;
  if (!url.includes('://')) {
    row.host = typed;
    return;
  }
  const { scheme, host, port: givenPort } = splitURL(url);
  const isChosen = row.port !== null && !isStandard(row.port) && row.port !== row.givenPort;
  Object.assign(row, { scheme, host, givenPort, port: givenPort ?? (isChosen ? row.port : portOf(scheme)) });
}

/** The standard ports follow the scheme. */
export function onSchemeChange(row: BackendAddress): void {
  if (isStandard(row.port)) row.port = portOf(row.scheme);
}

/** Throws for an address that the web server refuses, and with it every later change of any site. */
export function checkBackend(address: string): void {
  const { scheme, host, port = null } = splitURL(address);
  if (/[/?#]/.test(host)) throw new Error(`“${address}”带有路径，后端只能填写协议、主机和端口`);
  toASCIIHost(host);
  // Without a scheme, any port goes.
  if (address.includes('://') && isStandard(port) && port !== portOf(scheme))
    throw new Error(`“${address}”无效：80 端口只能用 HTTP，443 端口只能用 HTTPS`);
}
