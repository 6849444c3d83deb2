import { effectScope } from 'vue';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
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
