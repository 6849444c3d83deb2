/*
 * Checks the report's time ranges, axis labels and bit rates. Ranges are computed under several
 * time zones, with days bounded by local midnights but written at +08:00. The label cases sit on
 * both sides of the limits of 24 and 168 points.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { buildLabels, formatBps } from './charts';
import { calcTimeRange, type TimeRange } from './timeRange';

afterEach(() => vi.unstubAllEnvs());

// Midnight in Tokyo on 5 March is 23:00 on 4 March at +08:00, hence that start.
test.each<[string, string, TimeRange, string, string]>([
  ['Asia/Shanghai', '2024-03-05T06:30:15.9Z', 'today', '2024-03-05T00:00:00', '2024-03-05T14:30:15'],
  ['Asia/Shanghai', '2024-03-05T06:30:15Z', 'yesterday', '2024-03-04T00:00:00', '2024-03-04T23:59:59'],
  ['Asia/Shanghai', '2024-03-05T06:30:15Z', 'last7days', '2024-02-28T00:00:00', '2024-03-05T14:30:15'],
  ['Asia/Tokyo', '2024-03-05T10:00:00Z', 'today', '2024-03-04T23:00:00', '2024-03-05T18:00:00'],
  // A day of 23 hours.
  ['Europe/Berlin', '2024-04-01T10:00:00Z', 'yesterday', '2024-03-31T07:00:00', '2024-04-01T05:59:59'],
])("in %s at %s, %s is made of local days and written in China's time", (zone, now, range, start, end) => {
  // Set before the call, since local midnights follow the zone of the process.
  vi.stubEnv('TZ', zone);
  expect(calcTimeRange(range, new Date(now))).toEqual({
    startTime: `${start}+08:00`,
    endTime: `${end}+08:00`,
  });
});

// The last two rows differ by one point: at 169 the first point loses its label, and of the
// midnight hour only point 60 keeps one.
test.each([
  [0, 0, 60, []],
  [24, 0, 60, Array.from({ length: 24 }, (_, hour) => `${hour} ${String(hour).padStart(2, '0')}:00`)],
  [25, 0, 60, ['0 3/5', '24 3/6']],
  [168, 14, 10, ['0 3/5', '60 3/6', '61 3/6', '62 3/6', '63 3/6', '64 3/6', '65 3/6']],
  [169, 14, 10, ['60 3/6']],
])('%i points from %i o’clock, %i minutes apart, are labelled', (length, hour, minutes, expected) => {
  // Months count from 0, so this is 5 March, in local time as `buildLabels` reads it.
  const start = new Date(2024, 2, 5, hour).getTime() / 1000;
  const labels = buildLabels(
    Array.from({ length }, (_, index) => ({ time: start + index * minutes * 60, value: 0 })),
  );
  expect(labels).toHaveLength(length);
  // Drops the empty labels but keeps each index, so a label on the wrong point fails too.
  expect(labels.flatMap((label, index) => (label ? `${index} ${label}` : []))).toEqual(expected);
});

test('bit rates go in steps of 1000', () => {
  expect([-1, 998.6, 1000, 1.5e6, 2e12].map(formatBps)).toEqual([
    '0 bps',
    '999 bps',
    '1.00 Kbps',
    '1.50 Mbps',
    '2000.00 Gbps',
  ]);
});
