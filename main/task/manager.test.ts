import { once } from 'node:events';
import { expect, test, vi } from 'vitest';
import { TaskManager, type TaskExecutor } from './manager';

vi.mock('electron', () => import('../../test/electron-stub'));

function run(job: TaskExecutor, cancellable = true) {
  const manager = new TaskManager();
  const id = manager.createTask('任务', 'test', {}, { cancellable });
  const ended = manager.executeTask(id, job);
  return { manager, id, task: manager.getTask(id)!, ended };
}

const untilAborted: TaskExecutor = (_id, signal) =>
  new Promise((_resolve, reject) => signal!.addEventListener('abort', () => reject(signal!.reason)));

test('the record tells how the job ended', async () => {
  const outcomes: [job: TaskExecutor, status: string, message: string, progress: number][] = [
    [async (_id, _signal, progress) => progress(30, '过半'), 'completed', '任务执行完成', 100],
    [() => Promise.reject(new Error('磁盘已满')), 'failed', '磁盘已满', 0],
    [() => Promise.reject(new Error()), 'failed', '任务执行失败', 0],
    [() => Promise.reject(new DOMException('', 'AbortError')), 'cancelled', '任务已被用户取消', 0],
  ];
  for (const [job, status, message, progress] of outcomes) {
    const { task, ended } = run(job);
    expect(task.status).toBe('running');
    await ended;
    expect(task).toMatchObject({ status, message, progress });
  }
});

test('a cancelled task stays cancelled, however its job ends', async () => {
  const { manager, id, task, ended } = run(untilAborted);
  expect(manager.removeTask(id)).toBe(false);
  expect(manager.cancelTask(id)).toBe(true);
  expect(task.status).toBe('cancelled');
  await ended;
  expect(task).toMatchObject({ status: 'cancelled', message: '任务已被用户取消', logs: [] });
  expect(manager.cancelTask(id)).toBe(false);
  expect(manager.clearCompleted()).toBe(1);
  expect(manager.getTask(id)).toBeNull();

  const fixed = run(async (_id, signal) => expect(signal).toBeUndefined(), false);
  expect(fixed.manager.cancelTask(fixed.id)).toBe(false);
  await fixed.ended;
  expect(fixed.task.status).toBe('completed');
  await expect(fixed.manager.executeTask(fixed.id, untilAborted)).rejects.toThrow(
    '任务状态非待执行: completed',
  );
});

test('what a cancelled job still does is recorded until it ends', async () => {
  let report!: Parameters<TaskExecutor>[2];
  const { manager, id, task, ended } = run(async (_id, signal, onProgress) => {
    report = onProgress;
    await once(signal!, 'abort');
    report(90, '等待证书签发');
  });
  manager.cancelTask(id);
  await ended;
  report(95, '太迟');
  expect(task).toMatchObject({ status: 'cancelled', message: '等待证书签发', progress: 90 });
});

test('progress that comes after the end changes nothing', async () => {
  let report!: Parameters<TaskExecutor>[2];
  const { task, ended } = run(async (_id, _signal, onProgress) => {
    report = onProgress;
    throw new Error('站点不存在');
  });
  await ended;
  report(100, '上传中 100%');
  expect(task).toMatchObject({ status: 'failed', message: '站点不存在', progress: 0 });
});

test('the log keeps its end, in entries and in bytes', async () => {
  const many = run(async (_id, _signal, _progress, log) => {
    for (let line = 1; line <= 1001; line++) log(`第 ${line} 行`);
  });
  await many.ended;
  expect(many.task.logs).toHaveLength(500);
  expect(many.task.logs[0]!.message).toBe('第 502 行');

  const large = run(async (_id, _signal, _progress, log) => {
    for (let piece = 0; piece < 100; piece++) log(String(piece).padEnd(30_000, '中'));
    throw new Error('完');
  });
  await large.ended;
  const bytes = Buffer.byteLength(large.task.logs.map(({ message }) => message).join(''));
  expect(bytes).toBeGreaterThan(900_000);
  expect(bytes).toBeLessThan(1024 * 1024 + 100);
  expect(large.task.logs.at(-1)!.message).toBe('错误: 完');
});
