/*
 * Checks the formatters and timeAgo against moments built from local time; the formatters write
 * local time too, so the expected texts need no fixed time zone.
 */
import { expect, test } from 'vitest';
import { hyphenTime, clockTime, dayTime, hourMinute, localDateTime, minuteTime, timeAgo } from './times';

test('times read the Chinese way in whatever language the system speaks', () => {
  // Just after midnight the h23 setting shows: the hour has to read 00, not 24 or 12.
  const time = new Date(2026, 0, 2, 0, 5, 9).toISOString();
  const written = [hourMinute, clockTime, dayTime, minuteTime, localDateTime].map((write) => write(time));
  expect(written).toEqual(['00:05', '00:05:09', '01/02 00:05:09', '2026/01/02 00:05', '2026/01/02 00:05:09']);
  expect([localDateTime(''), localDateTime('昨天')]).toEqual(['', '昨天']);
});

test('a missing or unreadable time has the text that the page chooses', () => {
  const fallbacks = { empty: '-', unreadable: '?' };
  const times = ['2025-03-07T09:05', '', 'soon'];
  expect(times.map((time) => hyphenTime(time, fallbacks))).toEqual(['2025-03-07 09:05', '-', '?']);
});

// An age of 59,999 ms is floored to 0 minutes and one of -5000 ms to -1, so both count as under a
// minute.
test.each([
  [-5000, {}, '刚刚'],
  [59_999, {}, '刚刚'],
  [3_599_999, {}, '59 分钟前'],
  [3_600_000, { separator: '' }, '1小时前'],
  [86_400_000, {}, '1 天前'],
  [86_400_000, { dateAfterADay: true }, '2025/03/06 09:05:00'],
])('%i ms ago with %j reads %s', (age, format, text) => {
  const now = new Date('2025-03-07T09:05').getTime();
  expect(timeAgo(now - age, { ...format, now })).toBe(text);
});
