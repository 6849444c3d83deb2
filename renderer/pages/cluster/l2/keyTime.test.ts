/*
 * Reads key times against a clock fixed at 09:05: one minute back is relative, exactly one day
 * back is a date.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { keyTime } from './keyTime';

test.each([
  ['-', '-'],
  ['', '-'],
  ['2025-03-07 09:04:00', '1分钟前'],
  ['2025-03-06T09:05:00', '2025/03/06 09:05:00'],
  ['week 12', 'week 12'],
])('the time "%s" of a key reads %s', (text, shown) => {
  vi.setSystemTime(new Date('2025-03-07T09:05:00'));
  onTestFinished(() => void vi.useRealTimers());
  expect(keyTime(text)).toBe(shown);
});
