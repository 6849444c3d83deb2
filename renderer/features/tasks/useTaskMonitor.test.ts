import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope } from 'vue';
import { stubApi } from '@test/stub-api';
import { reloadAfterTasks, useTaskMonitor } from './useTaskMonitor';

const transportHttp = vi.fn();
const taskDetail = vi.fn();
const nodeTypes = vi.fn();
stubApi({ transportHttp, taskDetail, nodeTypes });

const monitor = useTaskMonitor();
const said = (data: object) => ({ status: 200, headers: {}, body: { success: true, data } });

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  monitor.close();
  vi.resetAllMocks();
  vi.useRealTimers();
});

test('the late end of one task neither shows in the next nor stops following it', async () => {
  let answerFirst: (reply: unknown) => void = () => {};
  transportHttp.mockReturnValueOnce(new Promise((resolve) => (answerFirst = resolve)));
  transportHttp.mockResolvedValue(said({ type: 'file-copy', status: 'running', progress: 10 }));
  monitor.open('first', '1');
  monitor.open('second', 2);
  await vi.advanceTimersByTimeAsync(0);
  answerFirst(said({ type: 'image-pull', status: 'completed', progress: 100 }));
  await vi.advanceTimersByTimeAsync(5000);

  expect(monitor.task).toMatchObject({ type: 'file-copy', status: 'running', progress: 10 });
  expect(transportHttp).toHaveBeenCalledTimes(3);
  expect(transportHttp).toHaveBeenLastCalledWith(2, expect.objectContaining({ path: '/tasks/second' }));
});

test('an unreachable node is asked again, one that forgot the task is not', async () => {
  transportHttp.mockRejectedValueOnce(new Error('请求节点 1 超时'));
  transportHttp.mockResolvedValueOnce(said({ type: 'update', status: 'running' }));
  transportHttp.mockResolvedValueOnce({ status: 404, headers: {}, body: btoa('404 page not found') });
  monitor.open('update', '1');
  await vi.advanceTimersByTimeAsync(60_000);

  expect(transportHttp).toHaveBeenCalledTimes(3);
  expect(monitor.lost.value).toBe(true);
  expect(monitor.task.type).toBe('update');
});

test('a task in the background of a node that has been removed is asked for no more', async () => {
  transportHttp.mockResolvedValueOnce(said({ status: 'running' }));
  transportHttp.mockRejectedValue(new Error('节点 1 不存在或无地址'));
  nodeTypes.mockResolvedValueOnce([{ id: 1, type: '1', address: '10.0.0.1:3008' }]).mockResolvedValue([]);
  monitor.open('copy', 1);
  await vi.advanceTimersByTimeAsync(0);
  monitor.close();
  await vi.advanceTimersByTimeAsync(3_600_000);
  expect(transportHttp).toHaveBeenCalledTimes(3);
});

test('what a task changes is read again when the monitor closes, and when the task has ended after that', async () => {
  const reload = vi.fn();
  const page = effectScope();
  page.run(() => reloadAfterTasks(reload));
  taskDetail.mockResolvedValue({ status: 'running' });
  monitor.open('task', '0');
  await vi.advanceTimersByTimeAsync(0);
  monitor.close();
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reload).toHaveBeenCalledTimes(1);
  taskDetail.mockResolvedValue({ status: 'failed' });
  await vi.advanceTimersByTimeAsync(10_000);
  expect(reload).toHaveBeenCalledTimes(2);
  page.stop();
});

test('a success that names no task opens nothing', () => {
  monitor.open('', '0');
  expect(monitor.visible.value).toBe(false);
  expect(taskDetail).not.toHaveBeenCalled();
});
