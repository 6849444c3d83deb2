/*
 * Measures switching encryption on and then off for 1000 stored credentials, each run as a task in
 * this process with Electron stubbed. The database's `_persist` is wrapped to time each file
 * write, so that the longest stall can be split into writing and other work. Switching off builds
 * on the state that switching on leaves, so the order is fixed.
 */
import { vi } from 'vitest';
import type { TaskExecutor } from '../../main/task/manager';
import { figure, ms, type Figures } from './figure';
import { longestStall } from './stall';

vi.mock('electron', () => import('../electron-stub'));

export const name = '加密 1000 项机密';

export async function run() {
  const { database } = await import('../../main/core/database');
  const { disableEncryption, enableEncryption } = await import('../../main/safe/switch');
  const { taskManager } = await import('../../main/task/manager');
  await database.init();
  const times = { createdAt: '', updatedAt: '' };
  const config = (number: number) =>
    JSON.stringify({ host: '10.0.0.1', username: 'root', privateKey: String(number).padEnd(1700, 'k') });
  database.batchInsert(
    'credentials',
    Array.from({ length: 1000 }, (_, number) => ({
      name: `凭证 ${number}`,
      type: 'ssh',
      config: config(number),
      ...times,
    })),
  );

  // Bound, because the wrapper calls it without the object.
  const persist = database._persist.bind(database);
  let writes: number[] = [];
  database._persist = () => {
    const began = performance.now();
    persist();
    writes.push(performance.now() - began);
  };
  async function measure(label: string, work: () => Promise<unknown>): Promise<Figures> {
    // The wrapper looks up the variable at each call, so a new array here starts a new count for
    // this measurement.
    writes = [];
    const began = performance.now();
    let took = 0;
    const stall = await longestStall(async () => {
      await work();
      // Taken inside the work, so anything `longestStall` does afterwards is left out.
      took = performance.now() - began;
    });
    // A stall of 180 ms with a longest write of 150 ms leaves 30 ms. Without any write `Math.max`
    // gives -Infinity, and the result is Infinity, far above the limit.
    const beyond = stall - Math.max(...writes);
    return {
      [label]: ms(took, { atMost: 1000 }),
      [`${label}：写入文件`]: figure(writes.length, '次', { atMost: 1 }),
      [`${label}：此外的最长停顿`]: ms(beyond, { atMost: 100 }),
    };
  }

  /** With its thousand reports and log lines. */
  const asTask = (label: string, job: TaskExecutor) =>
    measure(label, () => taskManager.executeTask(taskManager.createTask('', '', {}), job));
  // The awaits in this literal run one after the other, so `writes` is never shared by two
  // measurements.
  const figures = {
    ...(await asTask('启用', (_id, _signal, ...reports) => enableEncryption('recovery', ...reports))),
    ...(await asTask('关闭', (_id, _signal, ...reports) => disableEncryption('device', '', ...reports))),
  };
  database.close();
  return figures;
}
