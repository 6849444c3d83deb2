import { expect, test } from 'vitest';
import {
  formatDate,
  formatMemory,
  formatSpeed,
  getLoadColor,
  isExpiringSoon,
  loadsOf,
  maskIp,
} from './formats';

test('addresses, sizes, rates and dates', () => {
  expect(['10.20.30.40', '2001:db8::1', '-', undefined].map(maskIp)).toEqual([
    '10.20.xxx.xxx',
    '***',
    '-',
    '-',
  ]);
  expect([0, 512, 1024, 1536].map(formatMemory)).toEqual(['-', '512MB', '1GB', '2GB']);
  expect([undefined, 0.5, 1536].map(formatSpeed)).toEqual(['0 B/s', '0.5 KB/s', '1.50 MB/s']);
  expect([0, new Date(2027, 0, 5, 23).getTime() / 1000].map(formatDate)).toEqual(['-', '2027-01-05']);
});

test('only the shares are capped, and a colour follows the rounded figure', () => {
  const loads = loadsOf({ CPU: 130.25, MaxMem: 1536, FreeMem: 2048, DiskUsed: 8996, DiskTotal: 10_000 });
  expect(loads.map(({ percent }) => percent)).toEqual([130.3, 0, 90]);
  expect(loads[1]!.share).toBe('0 B / 1.50 KB');
  expect([loads[2]!.percent, 70, 69.9].map(getLoadColor)).toEqual(['#f56c6c', '#e6a23c', '#67c23a']);
  expect(loadsOf({ DiskUsed: 2, DiskTotal: 1 }).map(({ percent }) => percent)).toEqual([0, 0, 100]);
});

test.each([
  [-1, false],
  [6.9, true],
  [7.1, false],
])('a server that expires in %d days is marked: %s', (days, marked) => {
  expect(isExpiringSoon({ ExpDate: Date.now() / 1000 + days * 86_400 })).toBe(marked);
});
