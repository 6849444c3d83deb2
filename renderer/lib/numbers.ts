import { formatSize } from './size';

// Every format chooses its unit before it rounds, and reads a missing or negative number as none.

type Figure = number | null | undefined;

const isPositive = (value: Figure): value is number => typeof value === 'number' && value > 0;

const grouping = new Intl.NumberFormat('zh-CN');

/** 12,345 */
export const groupThousands = (value: Figure) => grouping.format(value ?? 0);

export interface CountFormat {
  /** Of 万; 亿 always has two. */
  decimals?: number;
  /** What is counted: with 次, "5.68 万次" and "9,999 次". */
  unit?: string;
}

/** 9,999, 1.23万, 1.23亿 */
export function formatCount(count: Figure, { decimals = 2, unit = '' }: CountFormat = {}): string {
  const text = (digits: string, scale = '') => `${digits}${unit && ' '}${scale}${unit}`;
  if (!isPositive(count)) return text('0');
  if (count >= 1e8) return text((count / 1e8).toFixed(2), '亿');
  if (count >= 1e4) return text((count / 1e4).toFixed(decimals), '万');
  return text(groupThousands(count));
}

/** 250 us, 12.3 ms, 151 ms */
export function formatLatency(milliseconds: Figure, none = '-'): string {
  if (!isPositive(milliseconds)) return none;
  if (milliseconds < 1) return `${Math.round(milliseconds * 1000)} us`;
  return `${milliseconds.toFixed(milliseconds < 100 ? 1 : 0)} ms`;
}

/** 0.50 Mbps, 12.3 Mbps, 1.50 Gbps; with `kilobits`, 500.0 Kbps below one megabit. */
export function formatBandwidth(mbps: Figure, { kilobits = false } = {}): string {
  if (!isPositive(mbps)) return '0 Mbps';
  if (mbps >= 1000) return `${(mbps / 1000).toFixed(2)} Gbps`;
  if (kilobits && mbps < 1) return `${(mbps * 1000).toFixed(1)} Kbps`;
  return `${mbps.toFixed(mbps < 10 ? 2 : 1)} Mbps`;
}

/** Bytes to three digits: 5.00 B, 50.0 KB, 286 MB */
export const formatTraffic = (bytes: Figure) =>
  formatSize(bytes, { decimals: (value) => (value < 10 ? 2 : value < 100 ? 1 : 0) });

/** 12.5%; 0.0% of nothing. */
export const formatShare = (value: Figure, sum: Figure) =>
  `${(isPositive(sum) ? ((value ?? 0) / sum) * 100 : 0).toFixed(1)}%`;
