/*
 * Times the opening of a log with 50,000 entries, the turning of a list of 1000 nodes, and the
 * opening of a picker that offers those nodes. The log is written straight into the app's data
 * folder, while the nodes are added through its api. Between measurements the page is left, so
 * that no rows of an earlier opening can end the next wait too soon.
 */
import { readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { ms } from './figure';
import { median } from './median';
import { timeUntilShown } from './until-shown';

export const name = '长列表';

const ENTRIES = 50_000;
const NODES = 1000;

/** Where a page is opened from, so that it begins anew. */
async function leave(page: Page) {
  // The void keeps the assigned hash from being returned. Waiting for the pagination to go makes
  // sure that the old page has really been taken down.
  await page.evaluate(() => void (location.hash = '#/about'));
  await page.locator('.el-pagination').waitFor({ state: 'detached' });
}

export async function run() {
  const app = await openApp();
  const { page } = app;
  const lines = Array.from({ length: ENTRIES }, (_, index) => {
    // Entries lie 10 ms apart, oldest first: the first is 500 seconds old, the last 10 ms.
    const timestamp = new Date(Date.now() - (ENTRIES - index) * 10).toISOString();
    const content = `HTTP请求失败 节点 ${index % 100}: 请求节点 ${index % 100} 超时`;
    return JSON.stringify({ id: `bench-${index}`, type: 'error', title: '传输通道', content, timestamp });
  });
  // The app has made this file by now, and its content is replaced by the entries.
  const [today] = readdirSync(join(app.data, 'log'));
  writeFileSync(join(app.data, 'log', today!), `${lines.join('\n')}\n`);
  const openings: number[] = [];
  for (let round = 0; round < 3; round++) {
    openings.push(await timeUntilShown(page, '#/logs/system', '.el-table__row', '传输通道'));
    await leave(page);
  }

  await page.evaluate(async (count) => {
    for (let id = 1; id <= count; id++)
      await api.nodeAdd({ id, type: '1', address: `10.0.0.1:${id}`, remark: `业务 ${id}` });
  }, NODES);
  await timeUntilShown(page, '#/node/list', '.el-table__row', '业务 1');
  const turns: number[] = [];
  // A page holds 20 nodes, so the first click brings node 21 and the fifth node 101.
  for (const number of [21, 41, 61, 81, 101])
    turns.push(await timeUntilShown(page, '.btn-next', '.el-table__row', `业务 ${number}`));
  await leave(page);

  await timeUntilShown(page, '#/tasks/queue', '.el-empty', '暂无任务');
  // The space at the end tells node 1 from nodes 10 to 19, 100 and so on.
  const picker = await timeUntilShown(page, 'main .el-select__wrapper', '[role=option]', '业务 1 ');
  await app.close();
  return {
    [`打开有 ${ENTRIES} 条记录的日志（中位数）`]: ms(median(openings), { atMost: 1000 }),
    [`给 ${NODES} 个节点的列表翻页（中位数）`]: ms(median(turns), { atMost: 100 }),
    [`展开有 ${NODES} 个节点的选择框`]: ms(picker, { atMost: 200 }),
  };
}
