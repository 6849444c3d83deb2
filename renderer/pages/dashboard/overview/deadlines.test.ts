/*
 * Pins the borders between the deadline states and the alert built from them. The current time is
 * passed in, so the cases don't depend on the clock.
 */
import { expect, test } from 'vitest';
import { hyphenTime } from '@/lib/times';
import { deadlineAlert, getDeadlineState } from './deadlines';

const DAY = 24 * 60 * 60_000;

test('an item is overdue, due within a day, or neither', () => {
  const now = new Date(2026, 11, 21, 17, 51).getTime();
  // Both ends of the 24 hours are due-soon; one millisecond beyond either end changes the state.
  // Time 0 and unreadable text are normal, not overdue.
  const cases = [
    [now - 1, 'overdue'],
    [now, 'due-soon'],
    [now + DAY, 'due-soon'],
    [now + DAY + 1, 'normal'],
    [0, 'normal'],
    ['never', 'normal'],
    ['2026-12-01T08:00', 'overdue'],
  ] as const;
  for (const [time, state] of cases) expect(getDeadlineState({ time }, now), String(time)).toBe(state);
  expect([now, 0].map((time) => hyphenTime(time))).toEqual(['2026-12-21 17:51', '']);
});

test('the alert names what there is, in the colour of the worst', () => {
  expect(deadlineAlert(['overdue', 'due-soon', 'normal', 'due-soon'])).toEqual({
    type: 'error',
    title: '存在 1 条已过期事项，存在 2 条 24 小时内到期事项',
  });
  expect(deadlineAlert(['due-soon'])).toEqual({ type: 'warning', title: '存在 1 条 24 小时内到期事项' });
  expect(deadlineAlert(['normal'])).toBeNull();
});
