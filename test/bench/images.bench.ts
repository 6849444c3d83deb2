/*
 * Times the app store's first opening, then paging and searching in a list of 1000 images that a
 * node of the fleet serves. The steps share one page and build on each other: the image list must
 * be open before it can be turned, and the search starts on the page reached by the last turn.
 */
import { openApp } from '../app';
import { manyImages } from '../peers/fleet/images';
import { fleetOf } from '../peers/fleet/in-application';
import { good } from '../peers/fleet/routes';
import { ms } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '镜像列表与应用商店';

const IMAGES = 1000;

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const node = await fleet.startNode(1);
  node.answer('GET /images', () => good({ images: manyImages(IMAGES) }));

  const store = await timeUntilShown(page, '#/app', 'article', '安装', 20);
  await timeUntilShown(page, '#/node/image', '.el-table__row', 'service-0');
  // A page holds 50 rows, so the first click should bring service-50 and the fifth service-250.
  const turns: number[] = [];
  for (const first of [50, 100, 150, 200, 250])
    turns.push(await timeUntilShown(page, '.btn-next', '.el-table__row', `service-${first}`));
  // Each of these keys fills a whole page with other rows.
  const keys: number[] = [];
  // Each call gives a list of times, and all of them go into one median.
  for (const digit of '12345') keys.push(...(await typingTime(page, digit)));

  await fleet.stop();
  await app.close();
  return {
    首次打开应用商店: ms(store),
    [`给 ${IMAGES} 个镜像翻页（中位数）`]: ms(median(turns), { atMost: 100 }),
    [`在 ${IMAGES} 个镜像中搜索，一次按键（中位数）`]: ms(median(keys), { atMost: 100 }),
  };
}
