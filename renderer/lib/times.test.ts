import { expect, test } from 'vitest';
import { clockTime, dayTime, hourMinute, localDateTime, minuteTime } from './times';

test('times read the Chinese way in whatever language the system speaks', () => {
  const time = new Date(2026, 0, 2, 0, 5, 9).toISOString();
  const written = [hourMinute, clockTime, dayTime, minuteTime, localDateTime].map((write) => write(time));
  expect(written).toEqual(['00:05', '00:05:09', '01/02 00:05:09', '2026/01/02 00:05', '2026/01/02 00:05:09']);
  expect([localDateTime(''), localDateTime('昨天')]).toEqual(['', '昨天']);
});
