/*
 * Sums up an open site as the node, port and HTTPS mode of a snapshot's details, taken from its
 * backend and record.
 */
import type { OpenSite } from '@/features/sites/editor/openSite';
import type { SnapshotDetails } from '@/features/sites/editor/snapshot';
import type { CaddySiteRecord } from '@/features/sites/types';

function formatHttpsMode({ https_enabled, https_auto }: CaddySiteRecord): string {
  // With HTTPS off, https_auto has no say, whatever it holds.
  if (!https_enabled) return '关闭（HTTP）';
  return https_auto ? "自动（Let's Encrypt 自动申请/续期）" : '自定义证书';
}

export const describeSite = ({ backend, record }: OpenSite<CaddySiteRecord>): SnapshotDetails => ({
  place: `节点ID：${backend.id}`,
  detail: `端口：${record.port}`,
  https: formatHttpsMode(record),
});
