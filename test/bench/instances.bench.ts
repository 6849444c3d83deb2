/*
 * Times how long a list of 500 instances takes to open and how it keeps up with typing in its
 * search. The instances are added to the node before the list is opened, and the search then works
 * on the list left open.
 */
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { ms } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '实例列表';

const INSTANCES = 500;

export async function run() {
  const app = await openApp();
  const fleet = fleetOf(app.page);
  const { virt } = await fleet.startNode(1, { type: '4' });
  for (let index = 0; index < INSTANCES; index++) virt.add({ name: `app-${index}` });

  const opening = await timeUntilShown(app.page, '#/virt/instances', 'article', 'app-0');
  // Each of these keys brings other cards.
  const keystrokes: number[] = [];
  // The times of all four texts are pooled, for the median as well as for the slowest key.
  for (const text of ['123', '234', '345', '456']) keystrokes.push(...(await typingTime(app.page, text)));

  await fleet.stop();
  await app.close();
  return {
    [`打开 ${INSTANCES} 个实例的列表`]: ms(opening),
    [`在 ${INSTANCES} 个实例里搜索，每次按键（中位数）`]: ms(median(keystrokes), { atMost: 50 }),
    其中最慢的一次: ms(Math.max(...keystrokes)),
  };
}
