/*
 * Drives the live data through a faked transport and faked timers. One test covers a node that
 * never answers, the other answers that arrive out of order.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { useLiveData } from './useLiveData';

const transportHttp = vi.fn();
stubApi({ transportHttp });
beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const cpuIs = (cpu: number) => ({ status: 200, headers: {}, body: { success: true, data: { cpu } } });

test('a silent node holds up its page for 15 seconds at most and keeps its last values', async () => {
  const { live, isAsked, fetchVisibleData } = useLiveData(() => ['1', '2']);
  transportHttp.mockImplementation(async (id: number) => cpuIs(id * 10));
  await fetchVisibleData();

  // Node 2's promise never settles, so nothing but the time limit can end its wait.
  transportHttp.mockImplementation(async (id: number) => (id === 1 ? cpuIs(11) : new Promise(() => {})));
  const reading = fetchVisibleData();
  await vi.advanceTimersByTimeAsync(14_999);
  // Node 1 has answered 11 by now, but the old 10 stays until the whole round is finished.
  expect([live.value.get('1')!.cpu, isAsked('1')]).toEqual([10, true]);
  await vi.advanceTimersByTimeAsync(1);
  await reading;
  expect(live.value.get('1')).toMatchObject({ online: true, cpu: 11 });
  expect(live.value.get('2')).toMatchObject({
    online: false,
    cpu: 20,
    problem: expect.stringContaining('15 秒'),
  });
  expect([isAsked('1'), isAsked('2')]).toEqual([false, false]);
});

test('after turning the page and back, the earlier answer of a node no longer counts', async () => {
  // The getter is read at each fetch, so reassigning this turns the page.
  let shown = ['1'];
  const { live, isAsked, fetchVisibleData } = useLiveData(() => shown);
  // Kept in the order of asking: 0 and 2 belong to node 1, 1 to node 2.
  const answers: ((reply: unknown) => void)[] = [];
  transportHttp.mockImplementation(() => new Promise((resolve) => answers.push(resolve)));
  const readings = [['1'], ['2'], ['1']].map((ids) => {
    shown = ids;
    return fetchVisibleData();
  });
  answers[2]!(cpuIs(33));
  await readings[2];
  // The answer 33 has already settled node 1's latest question, so this late 11 matches none and
  // is dropped.
  answers[0]!(cpuIs(11));
  await readings[0];
  expect(live.value.get('1')!.cpu).toBe(33);
  // Node 2 was never answered and remains asked.
  expect([isAsked('1'), isAsked('2')]).toEqual([false, true]);
});
