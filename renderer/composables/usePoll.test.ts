/*
 * Drives the poll with fake timers, so each read's start can be checked to the millisecond. The
 * first test settles reads by hand to show skipped turns, and the second lets each read last 700
 * ms to show waits counted from its end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { usePoll } from './usePoll';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a slow reading is not overtaken by the next, and the poll ends with its component', async () => {
  const waiting: (() => void)[] = [];
  const read = vi.fn(() => new Promise<void>((resolve) => void waiting.push(resolve)));
  const scope = effectScope();
  scope.run(() => usePoll(read, 1000, { now: true }).start());

  await vi.advanceTimersByTimeAsync(2500);
  expect(read).toHaveBeenCalledTimes(1);
  waiting[0]!();
  await vi.advanceTimersByTimeAsync(500);
  expect(read).toHaveBeenCalledTimes(2);

  waiting[1]!();
  scope.stop();
  await vi.advanceTimersByTimeAsync(5000);
  expect(read).toHaveBeenCalledTimes(2);
});

test('a wait can count from the end of a read, and a stop during the read ends the poll', async () => {
  vi.useFakeTimers();
  const began = Date.now();
  const starts: number[] = [];
  const read = () => {
    starts.push(Date.now() - began);
    return new Promise((resolve) => setTimeout(resolve, 700));
  };
  // The length is asked after each read: 0 + 700 + 1000 gives 1700, then 1700 + 700 + 2000 gives
  // 4400.
  const poll = usePoll(read, () => starts.length * 1000, { now: true, afterRead: true });
  poll.start();
  await vi.advanceTimersByTimeAsync(4500);
  poll.stop();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(starts).toEqual([0, 1700, 4400]);
});
