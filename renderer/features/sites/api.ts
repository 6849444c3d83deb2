/*
 * Turns each operation on sites and on Caddy itself into one HTTP call through the client of a
 * `SiteBackend`. The paths are the same for a node and the edge; the back end supplies the channel
 * and most of the timeouts and error texts. Only a field save picks its client per field, by
 * `saveOf`. Failures reach the caller as rejected promises.
 */
import { path } from '@/lib/path';
import { checkBackend, composeBackendURL } from './address';
import type { SiteBackend } from './backend';
import type { CaddyContainerStatus, CaddyGlobalConfig, SiteField, SiteRecord, SiteValues } from './types';

export const sitePath = (siteId: number) => path`/caddy/sites/${siteId}`;

export async function listSites<Site extends SiteRecord>(backend: SiteBackend): Promise<Site[]> {
  const sites = await backend.client.get<Site[] | undefined>('/caddy/sites', {
    refused: '获取站点列表失败',
    failed: backend.unreachable.list,
    timeout: backend.timeouts.list,
  });
  // A reply without a list counts as no sites, and empty entries such as null are dropped, so
  // callers can read every item without a check.
  return Array.isArray(sites) ? sites.filter(Boolean) : [];
}

/** Where a reverse proxy sends its requests. */
export interface SiteOrigin {
  scheme: 'http' | 'https';
  host: string;
  port: number;
}

/** Without an origin, the site serves static files. */
export async function createSite(
  { client, unreachable }: SiteBackend,
  domains: string[],
  origin?: SiteOrigin,
): Promise<void> {
  // The check comes before the post: when it throws, the promise rejects and nothing has been
  // sent.
  if (origin) checkBackend(composeBackendURL(origin));
  // The domains travel as a JSON string inside the body, so `['a.test']` becomes the text
  // `["a.test"]`. Without an origin, `backend` is undefined.
  await client.post(
    '/caddy/sites',
    { domains: JSON.stringify(domains), backend: origin },
    { refused: '创建站点失败', failed: unreachable.create, timeout: 15_000 },
  );
}

export const deleteSite = (
  { client, unreachable, timeouts }: SiteBackend,
  siteId: number,
  withFolder: boolean,
) =>
  client.reply('DELETE', sitePath(siteId) + (withFolder ? '?withDir=true' : ''), {
    refused: '删除站点失败',
    failed: unreachable.remove,
    timeout: timeouts.remove,
  });

export const readSite = <Site extends SiteRecord>(backend: SiteBackend, siteId: number) =>
  backend.client.get<Site>(sitePath(siteId), {
    refused: '获取站点详情失败',
    failed: backend.unreachable.read,
    timeout: backend.timeouts.request,
  });

/** The error messages for a refusal without a message and for a call that failed without one. */
export interface FailureTexts {
  refused?: string;
  failed?: string;
}

/**
 * The default texts apply one by one, so a caller can replace `refused` alone and keep `failed`.
 */
export async function putField<Field extends SiteField>(
  backend: SiteBackend,
  siteId: number,
  update: { field: Field; value: SiteValues[Field] },
  { refused = '保存失败', failed = '请求失败' }: FailureTexts = {},
): Promise<void> {
  // The client has to come from `saveOf`, not from `backend.client`: on the edge, the two differ
  // in which replies count as a success, and the quick fields get 10 seconds.
  const { client, timeout } = backend.saveOf(update.field);
  const { fields, text } = backend.conflict;
  // A 409 means a clash only for the fields that the back end lists. On a node, `port` with a 409
  // gives the conflict text, while `enabled` with a 409 gives `refused`.
  await client.put(sitePath(siteId), update, {
    refused: (status) => (status === 409 && fields.includes(update.field) ? text : refused),
    failed,
    timeout,
  });
}

interface ApplyState {
  pending?: boolean;
  /** Only the L2 master counts versions. */
  version?: number;
}

export const readApplyState = ({ client, timeouts }: SiteBackend) =>
  client.get<ApplyState | undefined>('/caddy/apply-state', { timeout: timeouts.request });

/**
 * `taskId` is optional because only a back end with `apply.startsTask` names a task.
 */
export const requestApply = ({ client, timeouts, apply }: SiteBackend) =>
  client.post<{ taskId?: string } | undefined>('/caddy/apply', undefined, {
    refused: apply.refused,
    failed: '操作失败',
    timeout: timeouts.request,
  });

/**
 * The reply may lack keys or be missing altogether; `normalizeConfig` accepts both and fills in
 * the defaults.
 */
export const readGlobalConfig = ({ client, timeouts }: SiteBackend) =>
  client.get<Partial<CaddyGlobalConfig> | undefined>('/caddy/config', {
    refused: '获取配置失败',
    timeout: timeouts.request,
  });

export const saveGlobalConfig = ({ client, timeouts, settings }: SiteBackend, config: CaddyGlobalConfig) =>
  client.put('/caddy/config', config, {
    refused: settings.refused,
    failed: '保存失败',
    timeout: timeouts.request,
  });

export const readCaddyStatus = ({ client, timeouts }: SiteBackend) =>
  client.get<CaddyContainerStatus | undefined>('/caddy/status', {
    refused: '获取 caddy 状态失败',
    timeout: timeouts.request,
  });

/**
 * Starting and stopping have a fixed limit of 30 seconds, whatever timeouts the back end sets.
 */
export const startCaddy = ({ client }: SiteBackend) =>
  client.post('/caddy/start', undefined, { failed: '启动失败', timeout: 30_000 });

export const stopCaddy = ({ client }: SiteBackend) =>
  client.post('/caddy/stop', undefined, { failed: '停止失败', timeout: 30_000 });
