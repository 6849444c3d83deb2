/*
 * Checks how agent answers of different versions become figures, and how those figures are
 * coloured and described. The expected values show which fields each version is believed on.
 */
import { expect, test } from 'vitest';
import { collectTooltip, fmtSpeed, liveDataOf, ringColor } from './liveData';

test('an agent of any age is read by what it knows', () => {
  const values = { cpu: 59.5, memory: 79.4, disk: 57.3, upload_mbps: 3, download_mbps: 0.126 };
  const known = { disk: 57, uploadMbps: 3, downloadMbps: 0.126, legacy: false };
  // No version counts as 1, where even a sent disk value is ignored. Version 2 adds disk and
  // speeds, but its collect_ok is still not read; from 3 on it is.
  const cases = [
    [{}, { disk: null, uploadMbps: null, legacy: true, collectOk: null }],
    [
      { api_version: 1, collect_ok: false },
      { disk: null, legacy: true, collectOk: null },
    ],
    [
      { api_version: 2, collect_ok: false },
      { ...known, collectOk: null, collectedAt: 0 },
    ],
    [
      { api_version: 3, collect_ok: false, collected_at: 1_700_000_000 },
      { ...known, collectOk: false, collectedAt: 1_700_000_000 },
    ],
  ] as const;
  for (const [own, expected] of cases)
    expect(liveDataOf({ ...values, ...own })).toMatchObject({
      online: true,
      cpu: 60,
      memory: 79,
      ...expected,
    });
  // Null and text both end as 0, so a malformed field can't put NaN on the page.
  expect(liveDataOf({ api_version: 2, cpu: null, upload_mbps: 'fast' } as never)).toMatchObject({
    cpu: 0,
    disk: 0,
    uploadMbps: 0,
  });
});

test('rings change colour at 60 and 80 percent, and lose it with the node', () => {
  expect([59, 60, 79, 80].map((value) => ringColor(true, value))).toEqual([
    '#67c238',
    '#e6a23c',
    '#e6a23c',
    '#f56c6c',
  ]);
  expect(ringColor(false, 91)).toBe('#c0c4cc');
  expect([3, null].map(fmtSpeed)).toEqual(['3.00 MB/s', '0.00 MB/s']);
});

test('a failed collection tells how old the figures are', () => {
  const now = new Date(2026, 11, 21, 14, 0).getTime();
  // The agent counts in seconds, the clock in milliseconds.
  const minutesAgo = (minutes: number) => collectTooltip(now / 1000 - minutes * 60, now);
  expect(collectTooltip(0, now)).toBe('采集持续失败，从未成功采集过');
  // 150 minutes are 2.5 hours, rounded down to 2.
  expect(minutesAgo(150)).toBe('采集异常，最后成功采集：11:30（2 小时前），当前数值为最后已知数据');
  // Minutes are rounded before the unit is chosen, so 59.5 becomes 60 and reads as one hour. A
  // clock running ahead, as with -5, is held at one minute.
  const ages = [
    [-5, '1 分钟前'],
    [1 / 3, '1 分钟前'],
    [59.4, '59 分钟前'],
    [59.5, '1 小时前'],
  ] as const;
  for (const [minutes, age] of ages) expect(minutesAgo(minutes)).toContain(`（${age}）`);
});
