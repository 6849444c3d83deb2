/*
 * Times the site pages of a node and of an edge peer with 5000 sites each: the list, the search,
 * the editor and the site picker. The sites are added to the peer before its first page opens.
 * Every round goes through the pages in the same order, because the search needs the list and the
 * picker needs the editor that the step before left open.
 */
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { ms, type Figures } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '站点';

const SITES = 5000;
const ROUNDS = 5;

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const places = [
    ['节点', await fleet.startNode(1), '#/website/site', '/edit?nodeId=1&siteId=1'],
    ['边缘', await fleet.startL2(), '#/cluster/site', '/edit?siteId=1'],
  ] as const;

  const figures: Figures = {};
  for (const [place, peer, list, editor] of places) {
    for (let number = 1; number <= SITES; number++)
      peer.sites.add({ domains: JSON.stringify([`site${number}.test`, `www.site${number}.test`]) });

    const [rows, keys, cards, picker]: [number[], number[], number[], number[]] = [[], [], [], []];
    for (let round = 0; round < ROUNDS; round++) {
      rows.push(await timeUntilShown(page, list, '.el-table__row', 'site1.test'));
      // One search adds several times, so the median runs over the single key presses of all
      // rounds.
      keys.push(...(await typingTime(page, 'site4321')));
      // The two parts join to, for instance, #/website/site/edit?nodeId=1&siteId=1.
      cards.push(await timeUntilShown(page, list + editor, 'main [role=group]', 'site1.test'));
      picker.push(await timeUntilShown(page, '.picker .el-select__wrapper', '[role=option]', 'site2.test'));
    }
    figures[`${place}：${SITES} 个站点的列表（中位数）`] = ms(median(rows), { atMost: 1000 });
    figures[`${place}：搜索时每次按键（中位数）`] = ms(median(keys), { atMost: 50 });
    figures[`${place}：站点设置的卡片（中位数）`] = ms(median(cards), { atMost: 1000 });
    figures[`${place}：展开站点选择（中位数）`] = ms(median(picker), { atMost: 200 });
  }
  await fleet.stop();
  await app.close();
  return figures;
}
