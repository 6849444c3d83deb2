import { vi } from 'vitest';
import { longestStall } from './stall';

vi.mock('electron', () => import('../electron-stub'));

export const name = '加密 1000 项机密';

export async function run() {
  const { database } = await import('../../main/database');
  const { disableEncryption, enableEncryption } = await import('../../main/safe/switch');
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

  const persist = database._persist.bind(database);
  let writes: number[] = [];
  database._persist = () => {
    const began = performance.now();
    persist();
    writes.push(performance.now() - began);
  };
  async function measure(work: () => Promise<unknown>): Promise<string> {
    writes = [];
    const began = performance.now();
    let took = 0;
    const stall = await longestStall(async () => {
      await work();
      took = performance.now() - began;
    });
    const beyond = stall - Math.max(...writes);
    return `${Math.round(took)} ms，写入文件 ${writes.length} 次，此外最长停顿 ${Math.round(beyond)} ms（上限 100 ms）`;
  }

  const ignore = () => {};
  const figures = {
    启用: await measure(() => enableEncryption('recovery', ignore, ignore)),
    关闭: await measure(() => disableEncryption('device', '', ignore, ignore)),
  };
  database.close();
  return figures;
}
