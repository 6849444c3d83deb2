import { expect, test } from 'vitest';
import { formatInterval, formatLastLatency } from './columns';

test('an interval reads in its largest unit, rounded', () =>
  expect([0, 30, 60, 90, 3600].map(formatInterval)).toEqual(['-', '30s', '1min', '2min', '1h']));

test.each([
  ['tcp', 12, '12ms'],
  ['tls_cert', 25, '25天'],
  ['tls_cert', 0, '-'],
] as const)('the last result of a %s probe, %s, reads %s', (type, last_latency, text) =>
  expect(formatLastLatency({ type, last_latency })).toBe(text),
);
