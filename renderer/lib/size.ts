const UNITS = ['B', 'KB', 'MB', 'GB', 'TB', 'PB'] as const;
export type SizeUnit = (typeof UNITS)[number];

export interface SizeFormat {
  /** One number for every unit but B, a number for each unit (none where it is left out), or a rule. */
  decimals?: number | Partial<Record<SizeUnit, number>> | ((value: number, unit: SizeUnit) => number);
  /** Drops trailing zeros: 1 KB in place of 1.00 KB. */
  trim?: boolean;
  /** The unit that the size is given in. */
  from?: SizeUnit;
  largest?: SizeUnit;
  /** Between number and unit. */
  separator?: string;
  /** For 0 and less. */
  zero?: string;
  /** For what is no number; `zero` by default. */
  missing?: string;
}

function decimalsOf({ decimals = 1 }: SizeFormat, value: number, unit: SizeUnit): number {
  if (typeof decimals === 'function') return decimals(value, unit);
  if (typeof decimals === 'object') return decimals[unit] ?? 0;
  return unit === 'B' ? 0 : decimals;
}

/** A size in steps of 1024; by default from bytes, as "512 B" or "1.5 KB", up to TB. */
export function formatSize(size: number | null | undefined, format: SizeFormat = {}): string {
  const { from = 'B', largest = 'TB', separator = ' ', trim } = format;
  const { zero = `0${separator}${from}`, missing = zero } = format;
  if (typeof size !== 'number' || !Number.isFinite(size)) return missing;
  if (size <= 0) return zero;

  let value = size;
  let step = UNITS.indexOf(from);
  for (; value >= 1024 && step < UNITS.indexOf(largest); step++) value /= 1024;
  const unit = UNITS[step]!;
  const digits = value.toFixed(decimalsOf(format, value, unit));
  return `${trim ? Number(digits) : digits}${separator}${unit}`;
}
