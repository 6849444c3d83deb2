/*
 * Measures how fast the EdgeOne report draws its four charts once data arrives from a simulated
 * service. In each of five rounds the analysis request is held at the service, the page is set to
 * watch for new canvases, and the clock runs from the release to the redrawing.
 */
import { openApp } from '../app';
import { startEdgeOne } from '../peers/edgeone/service';
import { TENCENT_CREDENTIAL } from '../peers/tencent';
import { ms } from './figure';
import { median } from './median';
import { soon } from './until-shown';

export const name = 'EdgeOne 报表';

/** Resolves a frame after all four charts have been drawn anew. */
async function untilRedrawn() {
  // Canvases are told apart by identity, so this must run before the new ones are drawn: those
  // already in the set would never count as fresh, and the wait would not end.
  const old = new Set(document.querySelectorAll('main canvas'));
  const fresh = () => [...document.querySelectorAll('main canvas')].filter((canvas) => !old.has(canvas));
  while (fresh().length < 4 || document.querySelector('main [aria-busy=true]'))
    await new Promise(requestAnimationFrame);
  await new Promise(requestAnimationFrame);
}

export async function run() {
  const edgeOne = await startEdgeOne();
  edgeOne.account.add('example.com');
  const app = await openApp({ settings: edgeOne.settings, env: { NODE_EXTRA_CA_CERTS: edgeOne.caFile } });
  const { page } = app;
  await page.evaluate((given) => api.credentialCreate(given), { name: '腾讯云', ...TENCENT_CREDENTIAL });
  await page.evaluate(() => void (location.hash = '#/dashboard/eo'));
  await page.getByText('昨天').click();
  await app.choose('请选择云服务商凭证', '腾讯云');

  const times: number[] = [];
  for (let round = 0; round < 5; round++) {
    // A trial click presses nothing; it waits until the button can be pressed again after the
    // former round.
    await app.button('刷新').click({ trial: true });
    const held = edgeOne.faults.hold('/DescribeTimingL7AnalysisData');
    await app.button('刷新').click();
    await held.reached;
    const redrawn = soon(page.evaluate(untilRedrawn));
    await app.settled();
    // The request has already reached the service, so neither the click nor the way there is
    // counted.
    const began = performance.now();
    await Promise.all([held.release(), redrawn]);
    times.push(performance.now() - began);
  }
  await Promise.all([app.close(), edgeOne.stop()]);
  return { '一天的 5 分钟数据，从第一个应答到四张图的首帧（中位数）': ms(median(times), { atMost: 500 }) };
}
