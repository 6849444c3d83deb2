/*
 * Turns numbers and firewall rule keys into the short texts, lengths and colours that are shown;
 * missing numbers count as zero or go to formatSize as they are.
 */
import { formatSize } from '@/lib/size';

export const fmtSpeed = (speed?: number) => `${(speed ?? 0).toFixed(2)} MB/s`;

export const fmtPercent = (percent?: number) => `${Math.round(percent ?? 0)}%`;

/**
 * Keeps a bar within 0 to 100, so 130 gives 100 and -5 gives 0, whereas fmtPercent would print
 * 130%.
 */
export const barLength = (percent?: number) => Math.max(0, Math.min(100, Math.round(percent ?? 0)));

export function progressColor(percent: number): string {
  if (percent >= 90) return '#f56c6c';
  return percent >= 60 ? '#e6a23c' : '#67c238';
}

export const fmtMB = (megabytes?: number) =>
  formatSize(megabytes, {
    from: 'MB',
    zero: '0',
    // 1536 MB reads 1.5 GB, but 102400 MB reads 100 GB.
    decimals: (value, unit) => (unit === 'TB' || (unit === 'GB' && value < 100) ? 1 : 0),
  });

export const fmtMem = (megabytes?: number) =>
  formatSize(megabytes, { from: 'MB', largest: 'GB', decimals: 0, zero: '' });

/** What a rule of the firewall link is for. */
export function ruleLabel(key: string): string {
  const rule = key.replace(/^kvr-virt:/, '');
  if (rule === 'dhcp') return 'DHCP';
  if (rule.startsWith('dns-')) return 'DNS';
  if (rule === 'egress') return '实例出站';
  if (rule.startsWith('map:')) return `映射 ${rule.split(':')[1]}`;
  // Only the prefix goes, so the colons of an IPv6 address survive; an unknown key is shown as it
  // is.
  return rule.replace(/^bind-src:/, '绑定出站 ').replace(/^bind:/, '绑定入站 ');
}
