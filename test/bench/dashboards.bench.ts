/*
 * Measures the overview, resource and process pages with four simulated nodes. The first two pages
 * are opened in turn five times, so each opening is a real change of page and not a repeat of the
 * present address. The process page then follows with 3000 rows, where one keystroke of a search
 * and one sort are timed.
 */
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { processes } from '../peers/fleet/resources';
import { good } from '../peers/fleet/routes';
import { ms } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '概览、资源监控与进程';

const PROCESSES = 3000;

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const [node] = await Promise.all([1, 2, 3, 4].map((id) => fleet.startNode(id)));
  // Replaces the process list of node 1 alone, and has to come before the process page is opened
  // and asks for it.
  node!.answer('GET /processes', () => good({ processes: processes(PROCESSES) }));

  const overviews: number[] = [];
  const histories: number[] = [];
  for (let round = 0; round < 5; round++) {
    histories.push(await timeUntilShown(page, '#/dashboard/resource', 'canvas', '', 4));
    overviews.push(await timeUntilShown(page, '#/dashboard/overview', '.tile .el-tag', '在线', 4));
  }
  await timeUntilShown(page, '#/system/process', '.el-pagination__total', `共 ${PROCESSES} 条`);
  const typing = median(await typingTime(page, 'orders-service'));
  await typingTime(page, ' ');
  const sorting = await timeUntilShown(page, 'th .sort-caret', 'th.ascending');
  await fleet.stop();
  await app.close();
  return {
    '打开概览到四个节点的数据齐全（中位数）': ms(median(overviews), { atMost: 1000 }),
    '打开资源监控到四张图的首帧（中位数）': ms(median(histories), { atMost: 500 }),
    [`在 ${PROCESSES} 个进程中搜索，一次按键（中位数）`]: ms(typing, { atMost: 50 }),
    [`给 ${PROCESSES} 个进程排序`]: ms(sorting, { atMost: 50 }),
  };
}
