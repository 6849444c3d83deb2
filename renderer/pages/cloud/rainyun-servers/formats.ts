import type { RainyunServerSummary, RainyunServerUsage } from '@bridge/rainyun-servers';
import { formatSize } from '@/lib/size';
import type { TagTable } from '@/lib/tags';
import { hyphenDate } from '@/lib/times';

const WEEK_MS = 7 * 24 * 3600 * 1000;

export const STATUS_MAP: TagTable = {
  running: { label: '运行中', tag: 'success' },
  stopped: { label: '已停止', tag: 'danger' },
};

const numberOf = (value: unknown) => Number(value) || 0;
const rounded = (value: number) => Math.round(value * 10) / 10;

export const nameOf = (server: RainyunServerSummary) => server.Tag || server.HostName;

/** Rainyun writes "-" for no address. */
export const addressOf = (text = '') => (text === '-' ? '' : text);

export function maskIp(text?: string): string {
  if (!addressOf(text)) return '-';
  const parts = text!.split('.');
  return parts.length === 4 ? `${parts[0]}.${parts[1]}.xxx.xxx` : '***';
}

export const formatMemory = (megabytes?: number) =>
  formatSize(numberOf(megabytes), { from: 'MB', largest: 'GB', decimals: 0, separator: '', zero: '-' });

export const formatBytes = (bytes?: number) =>
  formatSize(numberOf(bytes), { largest: 'PB', decimals: () => 2 });

export const formatSpeed = (kilobytes?: number) =>
  `${formatSize(numberOf(kilobytes), { from: 'KB', largest: 'MB', decimals: { KB: 1, MB: 2 }, zero: '0 B' })}/s`;

export const formatPercent = (percent: number) => `${percent.toFixed(1)}%`;

export const formatDate = (seconds?: number) => hyphenDate(numberOf(seconds) * 1000, { empty: '-' });

export function getLoadColor(percent: number): string {
  if (percent >= 90) return '#f56c6c';
  return percent >= 70 ? '#e6a23c' : '#67c23a';
}

export function isExpiringSoon({ ExpDate }: Pick<RainyunServerSummary, 'ExpDate'>): boolean {
  const left = numberOf(ExpDate) * 1000 - Date.now();
  return left > 0 && left < WEEK_MS;
}

export interface Load {
  label: string;
  percent: number;
  /** What is used of how much. */
  share?: string;
}

const shareOf = (label: string, used: number, total: number): Load => ({
  label,
  percent: total ? rounded(Math.min(100, (used / total) * 100)) : 0,
  share: `${formatBytes(used)} / ${formatBytes(total)}`,
});

export const loadsOf = ({ CPU, MaxMem, FreeMem, DiskUsed, DiskTotal }: RainyunServerUsage): Load[] => [
  { label: 'CPU', percent: rounded(numberOf(CPU)) },
  shareOf('内存', Math.max(0, numberOf(MaxMem) - numberOf(FreeMem)), numberOf(MaxMem)),
  shareOf('磁盘', numberOf(DiskUsed), numberOf(DiskTotal)),
];
