/*
 * Pins the texts of the number formats at the edges of their units. Since a unit is chosen before
 * rounding, a value just below the next unit can read as a full one. Missing and negative figures
 * read as none.
 */
import { expect, test } from 'vitest';
import { formatBandwidth, formatCount, formatLatency, formatShare, formatTraffic } from './numbers';

// 99,999,999 is below 1e8, so it is divided by 1e4 to 9999.9999 and rounds to 10000.00万.
test.each([
  [undefined, '0', '0', '0 次'],
  [-1, '0', '0', '0 次'],
  [9999, '9,999', '9,999', '9,999 次'],
  [12_345, '1.23万', '1.2万', '1.23 万次'],
  [99_999_999, '10000.00万', '10000.0万', '10000.00 万次'],
  [123_456_789, '1.23亿', '1.23亿', '1.23 亿次'],
])('a count of %s reads %s, %s in short and %s with a unit', (count, long, short, withUnit) => {
  expect(formatCount(count)).toBe(long);
  expect(formatCount(count, { decimals: 1 })).toBe(short);
  expect(formatCount(count, { unit: '次' })).toBe(withUnit);
});

test.each([
  [null, '-'],
  [0, '-'],
  [0.25, '250 us'],
  [0.9996, '1000 us'],
  [12.34, '12.3 ms'],
  [99.96, '100.0 ms'],
  [150.5, '151 ms'],
])('a latency of %s reads %s', (latency, text) => expect(formatLatency(latency)).toBe(text));

test.each([
  [0, '0 Mbps', '0 Mbps'],
  [0.5, '0.50 Mbps', '500.0 Kbps'],
  [1, '1.00 Mbps', '1.00 Mbps'],
  [12.34, '12.3 Mbps', '12.3 Mbps'],
  [1500, '1.50 Gbps', '1.50 Gbps'],
])('a bandwidth of %s reads %s, or %s with kilobits', (mbps, text, withKilobits) => {
  expect(formatBandwidth(mbps)).toBe(text);
  expect(formatBandwidth(mbps, { kilobits: true })).toBe(withKilobits);
});

// 1,048,166 / 1024 is about 1023.6, which rounds to 1024 without moving on to MB. TB is the
// largest unit, so 2000 stays.
test.each([
  [undefined, '0 B'],
  [5, '5.00 B'],
  [51_200, '50.0 KB'],
  [1_048_166, '1024 KB'],
  [2000 * 1024 ** 4, '2000 TB'],
])('traffic of %s bytes reads %s', (bytes, text) => expect(formatTraffic(bytes)).toBe(text));

test.each([
  [1, 8, '12.5%'],
  [null, 8, '0.0%'],
  [3, 0, '0.0%'],
])('%s of %s is %s', (value, sum, text) => expect(formatShare(value, sum)).toBe(text));
