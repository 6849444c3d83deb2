/*
 * Times the MySQL page with 2000 databases on a node whose answers are slowed by 100 ms: opening
 * it, turning its pages and revealing a password. Afterwards it opens and closes the settings
 * drawer and counts the calls that still reach the node within 16 seconds, of which there may be
 * none. The databases are installed before the delay is set, so the preparation is not slowed.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { installDatabases } from '../peers/fleet/install-databases';
import { figure, ms } from './figure';
import { median } from './median';
import { timeUntilShown } from './until-shown';

export const name = 'MySQL 管理';

const DATABASES = 2000;
/** Longer than every interval of the page and of its usage card. */
const IDLE_SECONDS = 16;

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const node = await fleet.startNode(1);
  await installDatabases(page, 1, node);
  node.databaseServers.get('mysql8').records = Array.from({ length: DATABASES }, (_, index) => ({
    dbName: `site_${index}`,
    userName: `user_${index}`,
    password: `password_${index}`,
    needsReset: false,
    charset: 'utf8mb4',
    collate: 'utf8mb4_0900_ai_ci',
  }));
  node.faults.set('/', { delay: 100 });

  const openings: number[] = [];
  for (let round = 0; round < 5; round++) {
    // The Redis page lies between two openings, so that each begins from another page.
    await timeUntilShown(page, '#/database/redis', 'li', 'redis:6379');
    openings.push(await timeUntilShown(page, '#/database/mysql', 'td', 'site_0'));
  }
  const turns: number[] = [];
  const reveals: number[] = [];
  // With 50 rows to a page, each turn brings the record whose password is then revealed. Both
  // limits are 100 ms, as long as the delay of one answer, so a step that waits for the node
  // misses its limit.
  for (const first of [50, 100, 150, 200, 250]) {
    turns.push(await timeUntilShown(page, '.btn-next', 'td', `site_${first}`));
    reveals.push(await timeUntilShown(page, '[aria-label="显示密码"]', 'td', `password_${first}`));
  }

  await page.getByRole('main').getByRole('button', { name: '设置' }).click();
  await app.shows('自定义');
  await page.keyboard.press('Escape');
  // Counting starts only once the drawer is gone, so that the calls made for opening it are left
  // out.
  await app.dialog('MySQL 设置').waitFor({ state: 'hidden' });
  const sent = node.calls.length;
  await wait(IDLE_SECONDS * 1000);
  const sentWhileIdle = node.calls.length - sent;

  await fleet.stop();
  await app.close();
  return {
    '每个应答慢 100 ms 时，从打开页面到就绪（中位数）': ms(median(openings), { atMost: 1000 }),
    [`给 ${DATABASES} 个数据库翻页（中位数）`]: ms(median(turns), { atMost: 100 }),
    '显示一个密码（中位数）': ms(median(reveals), { atMost: 100 }),
    [`关闭抽屉后 ${IDLE_SECONDS} 秒内的请求`]: figure(sentWhileIdle, '个', { atMost: 0 }),
  };
}
