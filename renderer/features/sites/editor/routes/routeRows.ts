import { toASCIIHost } from '@/lib/toASCIIHost';
import { isObject, readRoute, type Loose } from '../../fields';
import type { SiteRoute } from '../../types';

export const DEFAULT_POLICY = 'round_robin';
const HTTP_PORT = 80;

/** A route as the drawer edits it. */
export interface RouteRow {
  /** Keeps a row's boxes with it when one above is removed. */
  key: symbol;
  /** None for a new route. */
  stored?: Loose;
  path: string;
  backendMode: 'single' | 'multi';
  scheme: string;
  /** With the address's own path, as in "app/v1". An IPv6 address has no brackets here. */
  host: string;
  /** Null while its box is empty. */
  port: number | null;
  backends: string[];
  policy: string;
  hostHeader: string;
  healthUri: string;
  healthInterval: string;
  healthTimeout: string;
  expanded: boolean;
  showAdvanced: boolean;
}

type Address = Pick<RouteRow, 'scheme' | 'host' | 'port'>;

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
export function parseBackendURL(text: string): Address {
  const schemeEnd = text.indexOf('://');
  const scheme = schemeEnd > 0 ? text.slice(0, schemeEnd).toLowerCase() : 'http';
  const [server, path] = splitPath(schemeEnd > 0 ? text.slice(schemeEnd + '://'.length) : text);
  const [host, port = ''] = splitHostAndPort(server);
  return {
    scheme,
    host: host + path,
    port: Number(/^\d+/.exec(port)?.[0]) || (scheme === 'https' ? 443 : HTTP_PORT),
  };
}

/** Empty without a host. */
function composeBackendURL({ scheme, host, port }: Address): string {
  if (!host) return '';
  const [server, path] = splitPath(host);
  const bracketed = /^[^[]*:.*:/.test(server) ? `[${server}]` : server;
  return `${scheme}://${bracketed}${port === null ? '' : `:${port}`}${path}`;
}

/** A typed back end as the web server can reach it. All but a Chinese host stays, as there may be placeholders. */
export const withASCIIHost = (address: string) =>
  address.trim().replace(/(?<=^|^\w+:\/\/)[^/:?#]*[^!-~][^/:?#]*/, toASCIIHost);

/** With more colons it is an IPv6 address, unless that has brackets. */
const ENDS_IN_PORT = /^(\[[^\]]*\]|[^:/?#]+):\d+(?=[/?#]|$)/;

/** An address that was typed as a whole, or with its port, goes into all its boxes. */
export function onHostChange(row: Address): void {
  const typed = withASCIIHost(row.host);
  const url = ENDS_IN_PORT.test(typed) ? `${row.scheme}://${typed}` : typed;
  Object.assign(row, url.includes('://') ? parseBackendURL(url) : { host: typed });
}

const hasOneBackend = (route: SiteRoute) => route.backend.trim() !== '';

export function toLocal(route: SiteRoute): RouteRow {
  const isMulti = !hasOneBackend(route) && route.backends.length > 0;
  return {
    key: Symbol(),
    path: route.path,
    backendMode: isMulti ? 'multi' : 'single',
    ...parseBackendURL(hasOneBackend(route) ? route.backend : ''),
    backends: isMulti ? [...route.backends] : [],
    policy: route.policy || DEFAULT_POLICY,
    hostHeader: route.hostHeader ?? '',
    healthUri: route.health?.uri ?? '',
    healthInterval: route.health?.interval ?? '',
    healthTimeout: route.health?.timeout ?? '',
    expanded: false,
    showAdvanced: false,
  };
}

export const openRoute = (stored: Loose): RouteRow => ({ ...toLocal(readRoute(stored)), stored });

export const newRouteRow = (): RouteRow => ({
  ...toLocal({ path: '/', backend: '', backends: [] }),
  expanded: true,
});

/** What is undefined here is left out of the JSON text. */
export function toBackend(row: RouteRow): SiteRoute {
  const isMulti = row.backendMode === 'multi';
  const health = {
    uri: row.healthUri || undefined,
    interval: row.healthInterval || undefined,
    timeout: row.healthTimeout || undefined,
  };
  return {
    path: row.path,
    backend: isMulti ? '' : composeBackendURL(row),
    backends: isMulti ? [...row.backends] : [],
    policy: isMulti ? row.policy || undefined : '',
    hostHeader: row.hostHeader || undefined,
    health: Object.values(health).some(Boolean) ? health : undefined,
  };
}

/** `stored`, with only that replaced in which `now` differs from `before`. */
function withChanges(stored: unknown, before: unknown, now: unknown): unknown {
  if (JSON.stringify(before) === JSON.stringify(now)) return stored;
  if (!isObject(stored) || !isObject(now)) return now;
  const former = isObject(before) ? before : {};
  const changed = Object.keys(now).map((key) => [key, withChanges(stored[key], former[key], now[key])]);
  return { ...stored, ...Object.fromEntries(changed) };
}

/** What is saved: a row that was not touched goes back as it was stored, and a touched one keeps all else. */
export function toStored(row: RouteRow): unknown {
  const now = toBackend(row);
  if (!row.stored) return now;
  const before = toBackend(openRoute(row.stored));
  const route = withChanges(row.stored, before, now);
  // A stored list beside the one back end was never in use, and must not come into it.
  return now.backend === before.backend ? route : { ...(route as SiteRoute), backends: now.backends };
}

/** Empty for a route without a back end. */
export function routeSummaryText(route: SiteRoute): string {
  if (hasOneBackend(route)) return route.backend;
  return route.backends.length ? `负载均衡 (${route.backends.length} 个后端)` : '';
}

/** After the row's mode has changed: its one back end becomes the first of several. */
export function onModeChange(row: RouteRow): void {
  if (row.backendMode === 'single') {
    row.backends = [];
    return;
  }
  if (row.host) row.backends = [composeBackendURL(row)];
  row.host = '';
  row.port = HTTP_PORT;
}
