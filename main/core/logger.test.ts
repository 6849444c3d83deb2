/*
 * Exercises the logger against real files under `dataPath()`, with only the clock faked where a
 * test depends on the date. The logger keeps its folder in module state that outlives a test, so
 * each test calls `logger.init()` again after the folder has been removed. Entries are written
 * through the logger or straight into its day files, then read back through `getList` or the
 * `loggerList` request.
 */
import { appendFileSync, mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { afterEach, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { registerLoggerIpc } from '../log/requests';
import { dataPath } from './files';
import { logger } from './logger';

vi.mock('electron', () => import('../../test/electron-stub'));

afterEach(() => {
  vi.useRealTimers();
  rmSync(dataPath(), { recursive: true, force: true });
});

/**
 * Fakes `Date` alone, so real timers and file access go on working. Day files are named by local
 * date, hence the local-time constructor.
 */
const at = (time: Date) => vi.useFakeTimers({ now: time, toFake: ['Date'] });
const contents = (day?: number) => logger.getList(day).map(({ content }) => content);

test('lists what was written on a day, newest first, and skips what is damaged', () => {
  at(new Date(2025, 2, 1, 23, 59));
  logger.init();
  logger.write(' warning ', ' 数据库 ', '两行\n文字');
  at(new Date(2025, 2, 2, 0, 1));
  logger.info('节点管理', '先');
  at(new Date(2025, 2, 2, 0, 2));
  logger.write('', '节点管理', '后');
  logger.error('', '没有标题');
  // A line cut off in the middle parses to null and is dropped, like the entry above it, which was
  // written but has an empty title.
  appendFileSync(dataPath('log', '2025-03-02.jsonl'), '{"id":1,"type":"info","ti');

  expect(contents()).toEqual(['后', '先']);
  expect(logger.getList(-1)).toMatchObject([{ type: 'warning', title: '数据库', content: '两行\n文字' }]);
  expect(logger.getList()[0]).toMatchObject({ type: 'info' });
});

test('keeps seven days', () => {
  mkdirSync(dataPath('log'), { recursive: true });
  const days = Array.from({ length: 10 }, (_, day) => `2025-03-${String(day + 1).padStart(2, '0')}.jsonl`);
  for (const name of [...days, 'notes.jsonl']) writeFileSync(dataPath('log', name), '');
  at(new Date(2025, 2, 10, 12));
  logger.init();
  // With today at 10 March and seven days kept, the oldest day is 10 - 6 = 4 March, so the files
  // of days 1 to 3 go. `notes.jsonl` stays because its name is no date.
  expect(readdirSync(dataPath('log'))).toEqual([...days.slice(3), 'notes.jsonl']);
});

test('a log that cannot be written disturbs nobody', () => {
  mkdirSync(dataPath());
  writeFileSync(dataPath('log'), 'in the way');
  logger.init();
  expect(logger.error('数据库', '丢失')).toBeUndefined();
  expect(logger.getList()).toEqual([]);
});

test('windows see thirty days back', async () => {
  registerLoggerIpc();
  logger.init();
  logger.info('节点管理', '今天');
  for (const today of [undefined, null, 0, '0']) expect(await request('loggerList', today)).toHaveLength(1);
  for (const past of [-30, '-2']) expect(await request('loggerList', past)).toEqual([]);
  for (const wrong of [-31, 1, 'x', NaN])
    await expect(request('loggerList', wrong)).rejects.toThrow('天数偏移无效，仅支持 -30 到 0');
});
