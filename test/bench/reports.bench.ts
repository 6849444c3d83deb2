/*
 * Times the refresh of two report pages in the console's window and checks that repeated
 * refreshing leaves no charts behind. A node peer supplies the data, with a fixed answer of 2000
 * points for the probe curve. Each refresh is timed inside the page, from the click to the frame
 * after the charts stand, and the medians go into the figures. The count of living charts must
 * come after the hundred refreshes of the traffic report, while its page is still open.
 */
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { good } from '../peers/fleet/routes';
import { addSampleProbes } from '../peers/fleet/sample-probes';
import { figure, ms } from './figure';
import { median } from './median';
import { soon } from './until-shown';

export const name = '探测数据与网站报表';

const POINTS = 2000;
const REFRESHES = 100;

/** Milliseconds from the press on "刷新", so with the request, until so many charts have been drawn anew. */
const timeRefresh = (page: Page, charts: number) =>
  soon(
    page.getByRole('button', { name: '刷新', exact: true }).evaluate(async (button: HTMLElement, charts) => {
      const nextFrame = () => new Promise(requestAnimationFrame);
      const began = performance.now();
      button.click();
      // At least one frame passes before the first check, or a button not yet marked busy would
      // end the wait with the old charts still on the screen.
      do await nextFrame();
      while (button.ariaBusy === 'true' || document.querySelectorAll('main canvas').length < charts);
      // The callbacks of requestAnimationFrame run before the paint, so one more frame is needed
      // for the drawn charts to reach the screen.
      await nextFrame();
      return performance.now() - began;
    }, charts),
  );

async function timeRefreshes(page: Page, charts: number, rounds: number): Promise<number> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round++) times.push(await timeRefresh(page, charts));
  return median(times);
}

/** Canvases that carry a chart and that garbage collection has left, whether on the screen or not. */
async function livingCharts(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  const { result } = await devtools.send('Runtime.evaluate', { expression: 'HTMLCanvasElement.prototype' });
  const { objects } = await devtools.send('Runtime.queryObjects', { prototypeObjectId: result.objectId! });
  // Chart.js puts $chartjs on a canvas it has taken; the filter leaves out canvases without a
  // chart.
  const counted = await devtools.send('Runtime.callFunctionOn', {
    objectId: objects.objectId,
    functionDeclaration: 'function () { return this.filter((canvas) => canvas.$chartjs).length }',
  });
  return counted.result.value;
}

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  const node = await fleet.startNode(1, { remark: '华东' });
  await addSampleProbes(page, 1);
  // Latencies run from 20 to 36 and repeat; every fiftieth point has failed, 40 of the 2000.
  const series = Array.from({ length: POINTS }, (_, index) => ({
    time: `#${index}`,
    latency_avg: 20 + (index % 17),
    failed: Number(index % 50 === 0),
  }));
  node.answer('GET /probe/tasks/:id/metrics', () => good({ summary: { total: POINTS }, series }));

  await page.evaluate(() => void (location.hash = '#/dashboard/probe'));
  await app.choose('探测任务', '官网首页');
  await app.shows(String(POINTS));
  const probe = await timeRefreshes(page, 1, 5);

  await page.evaluate(() => void (location.hash = '#/dashboard/web-chart'));
  await app.button('问 AI').waitFor();
  await page.locator('main .el-select__wrapper').first().click();
  await page.getByRole('option', { name: '华东' }).click();
  await app.shows('总请求');
  const traffic = await timeRefreshes(page, 4, REFRESHES);
  const charts = await livingCharts(page);

  await fleet.stop();
  await app.close();
  return {
    [`刷新到 ${POINTS} 个点的探测曲线的首帧（中位数）`]: ms(probe, { atMost: 500 }),
    '刷新到整份网站报表的首帧（中位数）': ms(traffic, { atMost: 500 }),
    [`刷新 ${REFRESHES} 次后存活的图表`]: figure(charts, '个', { atLeast: 4, atMost: 4 }),
  };
}
