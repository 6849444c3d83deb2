import { path } from '@/lib/path';
import type { SiteBackend } from './backend';
import type { SiteField, SiteRecord, SiteValues } from './types';

export const sitePath = (siteId: number) => path`/caddy/sites/${siteId}`;

export const readSite = <Site extends SiteRecord>(backend: SiteBackend, siteId: number) =>
  backend.client.get<Site>(sitePath(siteId), {
    refused: '获取站点详情失败',
    failed: backend.unreachable,
    timeout: backend.timeouts.request,
  });

/** The error messages for a refusal without a message and for a call that failed without one. */
export interface FailureTexts {
  refused?: string;
  failed?: string;
}

export async function putField<Field extends SiteField>(
  backend: SiteBackend,
  siteId: number,
  update: { field: Field; value: SiteValues[Field] },
  { refused = '保存失败', failed = '请求失败' }: FailureTexts = {},
): Promise<void> {
  const { client, timeout } = backend.saveOf(update.field);
  const { fields, text } = backend.conflict;
  await client.put(sitePath(siteId), update, {
    refused: (status) => (status === 409 && fields.includes(update.field) ? text : refused),
    failed,
    timeout,
  });
}

export interface ApplyState {
  pending?: boolean;
  /** Only the L2 master counts versions. */
  version?: number;
}

export const readApplyState = ({ client, timeouts }: SiteBackend) =>
  client.get<ApplyState | undefined>('/caddy/apply-state', { timeout: timeouts.request });

export const requestApply = ({ client, timeouts, apply }: SiteBackend) =>
  client.post<{ taskId?: string } | undefined>('/caddy/apply', undefined, {
    refused: apply.refused,
    failed: '操作失败',
    timeout: timeouts.request,
  });
