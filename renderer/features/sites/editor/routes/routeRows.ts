import {
  checkBackend,
  composeBackendURL,
  parseBackendURL,
  portOf,
  withASCIIHost,
  type BackendAddress,
} from '../../address';
import { isObject, readRoute, type Loose } from '../../fields';
import type { SiteRoute } from '../../types';

export const DEFAULT_POLICY = 'round_robin';

/** A route as the drawer edits it. */
export interface RouteRow extends BackendAddress {
  /** Keeps a row's boxes with it when one above is removed. */
  key: symbol;
  /** None for a new route. */
  stored?: Loose;
  path: string;
  backendMode: 'single' | 'multi';
  backends: string[];
  policy: string;
  hostHeader: string;
  healthUri: string;
  healthInterval: string;
  healthTimeout: string;
  expanded: boolean;
  showAdvanced: boolean;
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

const addressesOf = ({ backend, backends }: SiteRoute) => [backend, ...backends].filter(Boolean);

/**
 * What is saved: a row that was not touched goes back as it was stored, and a touched one keeps all else. Throws for a
 * new address that cannot be a back end.
 */
export function toStored(row: RouteRow): unknown {
  const now = toBackend(row);
  const before = toBackend(row.stored ? openRoute(row.stored) : newRouteRow());
  // The box may still hold the bare "/" that was stored with the host.
  if (now.backend !== before.backend) now.backend = withASCIIHost(now.backend);
  const known = addressesOf(before);
  addressesOf(now)
    .filter((address) => !known.includes(address))
    .forEach(checkBackend);
  if (!row.stored) return now;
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
  row.port = row.givenPort = portOf(row.scheme);
}
