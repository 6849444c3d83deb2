import type { SiteRoute } from '../../types';

export const DEFAULT_POLICY = 'round_robin';
const HTTP_PORT = 80;

/** A route as the drawer edits it. */
export interface RouteRow {
  /** Keeps a row's boxes with it when one above is removed. */
  key: symbol;
  path: string;
  backendMode: 'single' | 'multi';
  scheme: string;
  /** An IPv6 address has no brackets here. */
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

/** More lenient than `URL`: whatever was stored must open in the drawer. */
export function parseBackendURL(text: string): Address {
  const schemeEnd = text.indexOf('://');
  const scheme = schemeEnd > 0 ? text.slice(0, schemeEnd).toLowerCase() : 'http';
  const [host, port = ''] = splitHostAndPort(schemeEnd > 0 ? text.slice(schemeEnd + '://'.length) : text);
  return { scheme, host, port: Number(/^\d+/.exec(port)?.[0]) || (scheme === 'https' ? 443 : HTTP_PORT) };
}

/** Empty without a host. */
function composeBackendURL({ scheme, host, port }: Address): string {
  if (!host) return '';
  const bracketed = host.includes(':') && !host.startsWith('[') ? `[${host}]` : host;
  return `${scheme}://${bracketed}${port === null ? '' : `:${port}`}`;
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
