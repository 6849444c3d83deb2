/*
 * Checks the usage bars and the size texts at their edges: missing values, zero, rounding and the
 * step to the next unit.
 */
import { expect, test } from 'vitest';
import { capacityText, trafficText, usageBar } from './figures';

// The length is held at 100 while the text still says 120.0%.
test.each([
  [undefined, 0, 'success', '0.0%'],
  [60, 60, 'warning', '60.0%'],
  [79.96, 80, 'warning', '80.0%'],
  [120, 100, 'danger', '120.0%'],
])('a usage of %s is a bar of %i', (usage, length, tone, text) => {
  expect(usageBar(usage)).toEqual({ length, tone, text });
});

// Capacities stop at GB, whereas traffic goes on to TB.
test.each([
  [undefined, '-', '-'],
  [0, '-', '0.00 GB'],
  [1023, '1023 MB', '1023.00 GB'],
  [1024, '1.0 GB', '1.00 TB'],
  [2 ** 21, '2048.0 GB', '2048.00 TB'],
])('%s reads %s as a capacity and %s as traffic', (value, capacity, traffic) => {
  expect([capacityText(value), trafficText(value)]).toEqual([capacity, traffic]);
});
