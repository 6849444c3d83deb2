import type { ProbeTaskRecord } from '@/features/probes/types';
import type { TagTable } from '@/lib/tags';

export const LAST_STATUSES: TagTable = {
  success: { label: '正常', tag: 'success' },
  failed: { label: '异常', tag: 'danger' },
  never: { label: '未执行', tag: 'info' },
};

export function formatInterval(seconds?: number): string {
  if (!seconds) return '-';
  if (seconds < 60) return `${seconds}s`;
  if (seconds < 3600) return `${Math.round(seconds / 60)}min`;
  return `${Math.round(seconds / 3600)}h`;
}

export const formatLastLatency = ({ type, last_latency }: Pick<ProbeTaskRecord, 'type' | 'last_latency'>) =>
  last_latency ? `${last_latency}${type === 'tls_cert' ? '天' : 'ms'}` : '-';
