/*
 * Checks units, decimals and the texts for zero and missing sizes. One byte below 1 MB stays in KB
 * and rounds to 1024.00, which `trim` shortens; NaN falls back to the `zero` text.
 */
import { expect, test } from 'vitest';
import { formatSize, type SizeFormat } from './size';

test.each<[number | undefined, SizeFormat, string]>([
  [512, {}, '512 B'],
  [1536, {}, '1.5 KB'],
  [1024 ** 2 - 1, { decimals: 2, trim: true }, '1024 KB'],
  [1024 ** 4, { largest: 'GB', decimals: { GB: 2 }, separator: '' }, '1024.00GB'],
  [10 * 1024, { decimals: (value) => (value < 10 ? 1 : 0) }, '10 KB'],
  [2048, { from: 'MB', decimals: 2 }, '2.00 GB'],
  [-1, { separator: '' }, '0B'],
  [0, { missing: '-' }, '0 B'],
  [undefined, { missing: '-' }, '-'],
  [NaN, { zero: '不限' }, '不限'],
])('%s with %j reads %s', (size, format, text) => expect(formatSize(size, format)).toBe(text));
