/*
 * Times two lists of an L2 master, the table of its keys and the page for deploying to nodes, with
 * 1000 entries each. The keys come from a prepared answer and the nodes are added through the
 * console's api, both under the same ids. Both lists then go through the same steps: five
 * openings, then five turns from the page that the last opening left.
 */
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { good } from '../peers/fleet/routes';
import { ms } from './figure';
import { median } from './median';
import { timeUntilShown } from './until-shown';

export const name = '辅助主控';

const NODES = 1000;
/**
 * The ids run from 10001 to 11000. All have five digits, so none is part of another, and all are
 * valid as the port in a node's address.
 */
const FIRST_ID = 10_001;
const PAGE_SIZE = 50;

async function timeList(page: Page, address: string, list: string) {
  const openings: number[] = [];
  for (let round = 0; round < 5; round++) {
    // Going to the empty task queue in between makes the next opening a real change of page.
    await timeUntilShown(page, '#/tasks/queue', '.el-empty', '暂无任务');
    openings.push(await timeUntilShown(page, address, '.el-table__row', String(FIRST_ID)));
  }
  const turns: number[] = [];
  // The first page starts at 10001, so turn 1 waits for 10051 and turn 5 for 10251.
  for (let turn = 1; turn <= 5; turn++)
    turns.push(
      await timeUntilShown(page, '.btn-next', '.el-table__row', String(FIRST_ID + turn * PAGE_SIZE)),
    );
  return {
    [`打开${list}（中位数）`]: ms(median(openings), { atMost: 1000 }),
    [`给${list}翻页（中位数）`]: ms(median(turns), { atMost: 200 }),
  };
}

export async function run() {
  const app = await openApp();
  const fleet = fleetOf(app.page);
  const master = await fleet.startL2();
  const ids = Array.from({ length: NODES }, (_, index) => FIRST_ID + index);
  // Two days ago, for all keys alike.
  const time = new Date(Date.now() - 2 * 86_400_000).toISOString();
  const keys = ids.map((id) => ({
    node_id: String(id),
    bound_ip: '192.0.2.1',
    last_seen: time,
    created_at: time,
  }));
  master.answer('GET /key/list', () => good(keys));
  await app.page.evaluate(async (ids) => {
    for (const id of ids) await api.nodeAdd({ id, type: '1', address: `10.0.0.1:${id}`, remark: '业务' });
  }, ids);

  const figures = {
    ...(await timeList(app.page, '#/cluster/l2', `有 ${NODES} 把密钥的表`)),
    ...(await timeList(app.page, '#/cluster/l2-deploy', `有 ${NODES} 个节点的下发页`)),
  };
  await Promise.all([fleet.stop(), app.close()]);
  return figures;
}
