/*
 * Drives the polling composables with fake timers to check paging, filtering and the report of
 * late failures. Each test runs them in a fresh effect scope, which stands in for the page:
 * stopping it is leaving the page. `pass` moves the clock and lets pending promises settle.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, ref, type EffectScope } from 'vue';
import { toast } from '@/lib/feedback';
import { useRefreshed, useRefreshedPages } from './useRefreshed';

/**
 * Silences the toast and records its calls; the spy outlives each test, so its calls are cleared
 * before the next.
 */
const showError = vi.spyOn(toast, 'error').mockImplementation(() => {});
let scope: EffectScope;
beforeEach(() => {
  vi.useFakeTimers();
  showError.mockClear();
  scope = effectScope();
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});

/**
 * Even with 0 milliseconds it lets waiting watchers and reads run.
 */
const pass = (milliseconds = 0) => vi.advanceTimersByTimeAsync(milliseconds);

/**
 * The total is a function, so a test can shrink the list between two reads.
 */
function pagesOf(total: () => number) {
  const filter = ref('');
  const asked: string[] = [];
  async function read(page: number) {
    // Page and filter are joined, so page 1 under "failed" is noted as "1failed".
    asked.push(`${page}${filter.value}`);
    const all = Array.from({ length: total() }, (_, index) => index);
    return { rows: all.slice((page - 1) * 20, page * 20), total: total() };
  }
  return { filter, asked, ...scope.run(() => useRefreshedPages(read, '', filter))! };
}

// With 20 rows a page, 40 rows end on page 2; an empty list still has page 1.
test.each([
  [40, 2, 20],
  [20, 1, 20],
  [0, 1, 0],
])('a list that shrinks to %i under page 3 shows page %i', async (shrunk, last, count) => {
  let total = 41;
  const { page, rows } = pagesOf(() => total);
  page.value = 3;
  await pass();
  total = shrunk;
  await pass(30_000);
  expect([page.value, rows.value.length]).toEqual([last, count]);
});

test('a new filter reads its first page once, and nothing is read after the page is left', async () => {
  const { page, filter, asked } = pagesOf(() => 41);
  page.value = 3;
  await pass();
  filter.value = 'failed';
  await pass();
  scope.stop();
  await pass(60_000);
  // Page and filter change together, so there is no "3failed" in between.
  expect(asked).toEqual(['1', '3', '1failed']);
});

test('a time-out that comes just after the next turn is still reported', async () => {
  // Rejects 10 ms after the poll's turn at 30,000 ms, while the first read is still loading.
  const silence = () => new Promise((_, reject) => setTimeout(reject, 30_010, new Error('请求 L2 超时')));
  const { loading } = scope.run(() => useRefreshed(silence, '获取统计摘要失败: '))!;
  await pass(30_010);
  expect(showError.mock.calls).toEqual([['获取统计摘要失败: 请求 L2 超时']]);
  expect(loading.value).toBe(false);
});
