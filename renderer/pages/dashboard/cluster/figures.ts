/*
 * Turns raw monitor numbers into bar lengths, tones and size texts, each with its own reading of a
 * missing value.
 */
import { formatSize } from '@/lib/size';

function toneOf(percent: number) {
  if (percent >= 80) return 'danger';
  return percent >= 60 ? 'warning' : 'success';
}

/** The colour follows the exact value, so 79.96 reads 80.0% and is not red yet. */
export function usageBar(usage?: number) {
  const percent = usage ?? 0;
  return {
    length: Math.min(100, Math.max(0, Math.round(percent))),
    tone: toneOf(percent),
    text: `${percent.toFixed(1)}%`,
  };
}

/**
 * Zero and missing both read "0 MB/s", without a decimal.
 */
export const rateText = (rate?: number) => `${rate ? rate.toFixed(1) : 0} MB/s`;

/**
 * With GB as the largest unit, 2 ** 21 MB reads 2048.0 GB.
 */
export const capacityText = (megabytes?: number) =>
  formatSize(megabytes, { from: 'MB', largest: 'GB', decimals: { GB: 1 }, zero: '-' });

export const trafficText = (gigabytes?: number) =>
  formatSize(gigabytes, { from: 'GB', decimals: 2, zero: '0.00 GB', missing: '-' });
