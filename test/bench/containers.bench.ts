/*
 * Measures the container page of one simulated node that holds 1000 containers, the first with a
 * log of 10 MB. It opens that log three times, turns five pages and types a search. Each opening
 * is paired with a bare request for the same log, so that the limit can allow for the transport.
 */
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { timeBareRead } from './bare-read';
import { ms } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '容器列表与日志';

const CONTAINERS = 1000;
const LOG_BYTES = 10 * 2 ** 20;
const LOG_LINE =
  '2026-01-01T00:00:00Z [Note] [Server] ready for connections, port 3306, socket /run/db.sock\n';

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const { containers } = await fleet.startNode(1);
  for (let index = 0; index < CONTAINERS; index++)
    containers.run({ name: `app-${index}`, image: 'nginx:1.27', volumes: ['/data'] });
  // `repeat` drops the fraction of the division, so the log consists of whole lines, and the
  // closing words stand on a line of their own.
  containers.get('app-0').log = `${LOG_LINE.repeat(LOG_BYTES / LOG_LINE.length)}最后一行`;

  await timeUntilShown(page, '#/node/container', 'article', 'app-0');
  const bareReads: number[] = [];
  const openings: number[] = [];
  for (let round = 0; round < 3; round++) {
    bareReads.push(await timeBareRead(page, '/containers/app-0/logs'));
    openings.push(
      await timeUntilShown(page, 'article footer button:nth-child(2)', '.block:last-child', '最后一行'),
    );
    await page.keyboard.press('Escape');
    // While the old dialog is still there, its last line would satisfy the next round's wait at
    // once.
    await app.dialog('容器日志').waitFor({ state: 'hidden' });
  }

  const turns: number[] = [];
  for (const first of [20, 40, 60, 80, 100])
    turns.push(await timeUntilShown(page, '.btn-next', 'article b', `app-${first}`));
  const keystrokes = await typingTime(page, 'app-123');

  await fleet.stop();
  await app.close();
  // The limit follows the machine's speed: a median bare read of 400 ms allows 1800 ms for the
  // opening.
  const limit = Math.round(2 * median(bareReads) + 1000);
  return {
    '直接请求 10 MB 的日志（中位数）': ms(median(bareReads)),
    '打开 10 MB 的日志（中位数）': ms(median(openings), { atMost: limit }),
    [`给 ${CONTAINERS} 个容器翻页（中位数）`]: ms(median(turns), { atMost: 100 }),
    [`在 ${CONTAINERS} 个容器里搜索，每次按键（中位数）`]: ms(median(keystrokes), { atMost: 100 }),
  };
}
