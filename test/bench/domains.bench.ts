/*
 * Measures the domain picker with 3000 domains, served by simulated DNS providers whose CA file
 * the app is given at its start. It times the opening of the list, counts the options drawn, and
 * times a filter that leads to the last domain.
 */
import { openApp } from '../app';
import { DNS_CREDENTIALS, startDnsProviders } from '../peers/dns/providers';
import { createZone } from '../peers/dns/zone';
import { figure, ms } from './figure';
import { soon, timeUntilShown } from './until-shown';

export const name = '域名解析';

const DOMAINS = 3000;
const PICKER = 'main .el-select:has([aria-label=请选择域名])';

export async function run() {
  const zone = createZone(Array.from({ length: DOMAINS }, (_, index) => `site-${index + 1}.example`));
  const providers = await startDnsProviders(zone);
  const app = await openApp({ settings: providers.settings, env: { NODE_EXTRA_CA_CERTS: providers.caFile } });
  const { page } = app;
  await page.evaluate((credential) => api.credentialCreate(credential), DNS_CREDENTIALS.tencent);
  // The name of the first domain appears only when the list has loaded.
  await timeUntilShown(page, '#/cloud/dnspod?credentialId=1&domainId=1', PICKER, 'site-1.example');
  // Waiting for the empty record list keeps the page's own loading out of the times that follow.
  await app.shows('暂无解析记录');

  // The dot matters: `site-2` would also match `site-20`.
  const opening = await timeUntilShown(page, `${PICKER} .el-select__wrapper`, '[role=option]', 'site-2.');
  // Tells whether the list draws all 3000 options or just a part of them.
  const drawn = await page.getByRole('option').count();
  const filtering = await soon(
    page.locator(`${PICKER} input`).evaluate(async (input: HTMLInputElement, last) => {
      const began = performance.now();
      // Assigning a value fires no event, so one is dispatched by hand; the whole name thus
      // arrives as a single input.
      input.value = last;
      input.dispatchEvent(new Event('input'));
      const isShown = () =>
        [...document.querySelectorAll('[role=option]')].some((option) => option.textContent!.includes(last));
      while (!isShown()) await new Promise(requestAnimationFrame);
      // The callback that finds the option runs before the frame is painted, so one more frame is
      // counted.
      await new Promise(requestAnimationFrame);
      return performance.now() - began;
    }, `site-${DOMAINS}.`),
  );
  await Promise.all([app.close(), providers.stop()]);
  return {
    [`展开有 ${DOMAINS} 个域名的选择框`]: ms(opening, { atMost: 200 }),
    其中画出的选项: figure(drawn, '个'),
    筛选出最后一个域名: ms(filtering, { atMost: 200 }),
  };
}
