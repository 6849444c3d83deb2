/*
 * Measures the environment pages of one simulated node with 500 Node.js environments and one for
 * Java. It turns pages and searches the long list, then opens a list of 1000 packages three times,
 * and last a thread dump of 5 MB three times. Each dump is paired with a bare request for the same
 * path, from which its limit is derived. The simulated answers are set before the pages that need
 * them are opened.
 */
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { good } from '../peers/fleet/routes';
import { MANAGED_COMMAND } from '../peers/fleet/runtime-common';
import { timeBareRead } from './bare-read';
import { ms } from './figure';
import { median } from './median';
import { typingTime } from './typing-time';
import { timeUntilShown } from './until-shown';

export const name = '运行环境';

const ENVIRONMENTS = 500;
const PACKAGES = 1000;
const DUMP_BYTES = 5 * 2 ** 20;
const DUMP_LINE =
  '\tat java.util.concurrent.ThreadPoolExecutor.getTask(java.base@21/ThreadPoolExecutor.java:1070)\n';

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const node = await fleet.startNode(1);
  // The kind appears twice, as the image's name and as a label, so one helper serves both the
  // Node.js and the Java environments.
  const add = (kind: string, name: string) =>
    node.containers.run({ name, image: `${kind}:1`, cmd: MANAGED_COMMAND, labels: { 'kvr.kind': kind } });
  for (let index = 0; index < ENVIRONMENTS; index++) add('nodejs', `app-${index}`);
  add('java', 'shop');

  const packages = Array.from({ length: PACKAGES }, (_, index) => ({
    name: `package-${index}`,
    version: '^1.0.0',
  }));
  // The heading stands once, at the very start, and is what the wait below looks for. `repeat`
  // drops the fraction, so the dump ends on a whole line.
  const output = `Full thread dump\n${DUMP_LINE.repeat(DUMP_BYTES / DUMP_LINE.length)}`;
  // `:name` stands for any environment, so it does not matter which one is opened for the
  // packages.
  node.answer('GET /nodejs/:name/npm/packages', () => good({ hasPackageJson: true, packages }));
  node.answer('GET /java/shop/status', () => good({ mode: 'managed', running: true, deployState: 'ready' }));
  node.answer('GET /java/shop/jstack', () => good({ output }));

  await timeUntilShown(page, '#/env/nodejs', 'article', 'app-0');
  const turns: number[] = [];
  // The names are the first on pages two to six, at 20 to a page: `app-20` opens the second and
  // `app-100` the sixth.
  for (const first of [20, 40, 60, 80, 100])
    turns.push(await timeUntilShown(page, '.btn-next', 'article b', `app-${first}`));
  const keystrokes = await typingTime(page, 'app-123');

  // The search has narrowed the list to `app-123`; the numbers end at 499, so no longer name
  // contains it.
  await app.button('编辑').click();
  const lists: number[] = [];
  for (let round = 0; round < 3; round++) {
    // Leaves the project tab, so that the next click opens it anew.
    await page.getByRole('tab', { name: '概览' }).click();
    lists.push(await timeUntilShown(page, '[id=tab-project]', '[role=cell]', 'package-0'));
  }

  await timeUntilShown(page, '#/env/java', 'article', 'shop');
  await app.button('编辑').click();
  await app.button('线程 Dump').waitFor();
  const bareReads: number[] = [];
  const dumps: number[] = [];
  for (let round = 0; round < 3; round++) {
    bareReads.push(await timeBareRead(page, '/java/shop/jstack'));
    dumps.push(
      await timeUntilShown(page, '[aria-label=诊断] button', '.block:first-child', 'Full thread dump'),
    );
    await page.keyboard.press('Escape');
    // An old dialog still on the page would end the next round's wait too early.
    await app.dialog('线程 Dump').waitFor({ state: 'hidden' });
  }

  await fleet.stop();
  await app.close();
  // Twice the bare time plus a second: a median of 300 ms allows 1600 ms.
  const limit = Math.round(2 * median(bareReads) + 1000);
  return {
    [`给 ${ENVIRONMENTS} 个环境翻页（中位数）`]: ms(median(turns), { atMost: 100 }),
    [`在 ${ENVIRONMENTS} 个环境里搜索，每次按键（中位数）`]: ms(median(keystrokes), { atMost: 100 }),
    [`打开 ${PACKAGES} 个依赖的列表，含请求（中位数）`]: ms(median(lists), { atMost: 500 }),
    '直接请求 5 MB 的线程 Dump（中位数）': ms(median(bareReads)),
    '打开 5 MB 的线程 Dump（中位数）': ms(median(dumps), { atMost: limit }),
  };
}
