/*
 * Checks the life of an action's run: the question, the work, the toast and the reload, with the
 * feedback module mocked so that the tests supply the answers. A run that is asking or working
 * blocks another with the same key, and without a key all runs of an action share one. Promises
 * that the tests settle by hand hold a run at a chosen point.
 */
import { flushPromises } from '@vue/test-utils';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { confirmed, toast } from '@/lib/feedback';
import { useAction } from './useAction';

vi.mock('@/lib/feedback');
// Clears calls and answers alike, so a test that asks a question must first say what confirmed
// resolves to.
beforeEach(() => void vi.resetAllMocks());

test('asks once, and neither works nor reloads after a refusal or reports success after a failure', async () => {
  const work = vi.fn(async (name: string) => name.length);
  const reload = vi.fn();
  const removal = useAction(work, {
    failed: '删除失败',
    confirm: (name) => ({ text: `删除 ${name}？` }),
    success: (length, name) => `${name} ${length}`,
    reload,
  });

  vi.mocked(confirmed).mockResolvedValueOnce(false).mockResolvedValue(true);
  // The second call finds the first still asking and returns at once, so one refusal answers both
  // and the work never starts.
  await Promise.all([removal.run('web'), removal.run('web')]);
  expect(confirmed).toHaveBeenCalledOnce();
  expect(work).not.toHaveBeenCalled();

  const failure = new Error('磁盘只读');
  work.mockRejectedValueOnce(failure);
  await removal.run('web');
  expect(toast.failure).toHaveBeenCalledWith(failure, '删除失败');

  await removal.run('web');
  expect(toast.success).toHaveBeenCalledExactlyOnceWith('web 3');
  expect(reload).toHaveBeenCalledOnce();
});

test('rows are busy each by itself', async () => {
  const finish = new Map<string, () => void>();
  const work = vi.fn((row: string) => new Promise<void>((resolve) => finish.set(row, resolve)));
  const start = useAction(work, { failed: '启动失败', key: (row) => row });
  for (const row of ['a', 'b', 'a']) void start.run(row);
  // Without a question, run calls the work before its first await, so the calls can be checked at
  // once. The second a is dropped because the first is still under way.
  expect(work.mock.calls).toEqual([['a'], ['b']]);

  finish.get('a')!();
  await flushPromises();
  // Row a is free again, while running stays true because of row b.
  expect([start.isRunning('a'), start.isRunning('b'), start.running]).toEqual([false, true, true]);
});

test('a slow read for a question makes the button busy, and a late one asks nothing on another page, but says so', async () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  // Stands for the page's component: stopping the scope marks the action as left.
  const page = effectScope();
  const work = vi.fn(async () => {});
  let release!: (question: { text: string }) => void;
  const confirm = () => new Promise<{ text: string }>((resolve) => (release = resolve));
  const update = page.run(() => useAction(work, { failed: '更新失败', confirm }))!;
  vi.mocked(confirmed).mockResolvedValue(true);

  void update.run();
  expect(update.running).toBe(false);
  // Fires the 300 ms timer that turns a run waiting for its question from asking to working.
  vi.runAllTimers();
  expect(update.running).toBe(true);
  release({ text: '确定要更新吗？' });
  await flushPromises();
  expect(work).toHaveBeenCalledOnce();

  void update.run();
  page.stop();
  // The second run has replaced release with its own, so this answers the question read for the
  // page that has gone.
  release({ text: '确定要更新吗？' });
  await flushPromises();
  // The one call came from the first run; the second ended with the warning instead.
  expect(confirmed).toHaveBeenCalledOnce();
  expect(toast.warning).toHaveBeenCalledExactlyOnceWith('确认前已离开，操作没有执行');
});
