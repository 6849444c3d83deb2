/*
 * Tests the EdgeOne pages for sites, cache purges and traffic reports against a local peer. The
 * peer records the calls it receives, and the tests judge the application both by what it shows
 * and by what it sent. Faults make the peer refuse, fail or hold a request, which is how late
 * replies are brought about. One application serves all tests, with two credentials of the same
 * content, so switching between them changes the choice but not the data.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import type { ActionName } from './peers/edgeone/actions';
import { startEdgeOne, type EdgeOne } from './peers/edgeone/service';
import { TENCENT_CREDENTIAL } from './peers/tencent';

let edgeOne: EdgeOne;
let app: App;
let page: Page;

beforeAll(async () => {
  edgeOne = await startEdgeOne();
  app = await openApp({ settings: edgeOne.settings, env: { NODE_EXTRA_CA_CERTS: edgeOne.caFile } });
  page = app.page;
  for (const name of ['主账号', '备用账号'])
    await page.evaluate((given) => api.credentialCreate(given), { name, ...TENCENT_CREDENTIAL });
});
beforeEach(async () => {
  // Setting the length to zero empties the peer's own arrays in place, so it goes on using the
  // same ones.
  edgeOne.account.sites.length = 0;
  edgeOne.calls.length = 0;
  edgeOne.faults.clear();
  edgeOne.account.add('example.com', ['www', 'img']);
  edgeOne.account.add('example.org', ['shop'], { ActiveStatus: 'paused', Resources: [] });
});
afterAll(() => Promise.all([app.close(), edgeOne.stop()]));

async function openSites() {
  await app.visit('/cloud/eo');
  await app.choose('请选择腾讯云凭证', '主账号');
}

/**
 * Gives the parameters in the order of the calls, so a test can check what was sent, how often and
 * in which sequence.
 */
const sentTo = (name: ActionName) =>
  edgeOne.calls.filter(({ action }) => action === name).map(({ parameters }) => parameters);
const rows = () => page.locator('main .el-table__row');
const pressInRow = (zone: string, name: string) => button(rows().filter({ hasText: zone }), name).click();
const purge = () => app.dialog('清理缓存');
const records = () => app.dialog('缓存清理记录');

/**
 * The records open by themselves once a purge is accepted, and would cover the table for the next
 * press.
 */
async function closeRecords() {
  await button(records(), '关闭').click();
  await records().waitFor({ state: 'hidden' });
}

test('zones are paged and searched, and a failure leaves the way back open', async () => {
  // Nineteen more sites make 21 with the two from the setup, one more than a page of 20 holds.
  for (let index = 3; index <= 21; index++) edgeOne.account.add(`site${index}.com`);
  await openSites();
  await expect.poll(() => rows().count()).toBe(20);
  expect(await rows().nth(1).innerText()).toMatch(
    /example\.org\s+详情\s+已停用\s+CNAME\s+全球\s+已验证\s+\S+Z\s+-/,
  );

  edgeOne.faults.set('/', { missing: true });
  await app.button('下一页').click();
  await app.shows('请求腾讯云失败: HTTP 502 Bad Gateway');
  // The page number has moved on although its rows failed to load, so the button for the previous
  // page must work.
  await app.shows('第 2 页');
  expect([await rows().count(), await app.button('上一页').isEnabled()]).toEqual([0, true]);

  edgeOne.faults.clear();
  // The spaces around the name must not spoil the search for a whole domain.
  await page.getByPlaceholder('输入完整域名搜索...').fill(' example.com ');
  await page.keyboard.press('Enter');
  await expect.poll(() => rows().count()).toBe(1);
  await pressInRow('example.com', '详情');
  const domains = app.dialog('加速域名 - example.com');
  await domains.getByText('img.example.com.eo.example.net').waitFor();
  await button(domains, '关闭').click();

  await app.choose('请选择腾讯云凭证', '备用账号');
  // Another credential drops the search as well, or one row would remain instead of 20.
  await expect.poll(() => rows().count()).toBe(20);
});

test('each kind of purge sends only its own fields, and a refusal keeps what was typed', async () => {
  const ZoneId = 'zone-example.com';
  // Holds three targets amid spaces and an empty line; the peer accepts the first and turns down
  // the other two, which are not of this site.
  const typed = ' https://www.example.com/a.css \n\nhttps://a.org/\nb';
  await openSites();
  await pressInRow('example.com', '提交');
  await purge().getByLabel('目标列表').fill(' \n ');
  expect(await button(purge(), '提交').isDisabled()).toBe(true);
  await purge().getByLabel('目标列表').fill(typed);
  edgeOne.faults.set('/CreatePurgeTask', { refuse: '今日配额已用完。' });
  await button(purge(), '提交').click();
  await app.shows('今日配额已用完。');
  // When the whole request is refused, the text stays exactly as typed, spaces and empty line
  // included.
  expect(await purge().getByLabel('目标列表').inputValue()).toBe(typed);

  edgeOne.faults.clear();
  await button(purge(), '提交').click();
  await app.shows('部分提交失败');
  expect(await purge().locator('.refusals').innerText()).toBe(
    'https://a.org/: 域名不属于该站点\nb: 域名不属于该站点',
  );
  // After a partial success only the refused targets remain, so another submission does not purge
  // the accepted one twice.
  expect(await purge().getByLabel('目标列表').inputValue()).toBe('https://a.org/\nb');
  await button(purge(), '取消').click();
  await purge().waitFor({ state: 'hidden' });
  expect(await records().isVisible()).toBe(false);

  await pressInRow('example.com', '提交');
  await app.choose('清理类型', 'Hostname 刷新');
  await purge().getByText('img.example.com').click();
  await purge().getByText('直接删除').click();
  await button(purge(), '提交').click();
  await records().getByText('img.example.com').waitFor();
  await closeRecords();

  await pressInRow('example.com', '提交');
  await app.choose('清理类型', '全部缓存');
  // The question is declined first and then accepted; the single purge_all in the list below shows
  // that declining sent nothing.
  for (const answer of ['取消', '确定']) {
    await button(purge(), '提交').click();
    await app.shows('确定要清理站点 "example.com" 下的全部缓存吗？');
    await button(app.dialog('确认'), answer).click();
    await app.dialog('确认').waitFor({ state: 'hidden' });
  }
  await closeRecords();

  // The first call, refused for its quota, carried the same targets and is left out. Of the rest,
  // only the host and whole-site purges carry a method, and none carries fields typed for another
  // kind.
  expect(sentTo('CreatePurgeTask').slice(1)).toEqual([
    { ZoneId, Type: 'purge_url', Targets: ['https://www.example.com/a.css', 'https://a.org/', 'b'] },
    { ZoneId, Type: 'purge_host', Targets: ['img.example.com'], Method: 'delete' },
    { ZoneId, Type: 'purge_all', Method: 'invalidate' },
  ]);
});

test("late replies about one zone leave another zone's dialog alone", async () => {
  await openSites();
  // Both a submission and a list of domains are kept waiting, so two different replies for
  // example.com can arrive late.
  const held = [edgeOne.faults.hold('/CreatePurgeTask'), edgeOne.faults.hold('/DescribeAccelerationDomains')];
  await pressInRow('example.com', '提交');
  await purge().getByLabel('目标列表').fill('https://www.example.com/');
  await button(purge(), '提交').click();
  // Choosing this kind asks for the site's domains, which is the second held request.
  await app.choose('清理类型', 'Hostname 刷新');
  await Promise.all(held.map(({ reached }) => reached));
  await button(purge(), '取消').click();
  await purge().waitFor({ state: 'hidden' });

  edgeOne.faults.clear();
  await pressInRow('example.org', '提交');
  await app.choose('清理类型', 'Hostname 刷新');
  await purge().getByText('shop.example.org').click();
  // By now the dialog belongs to example.org and one of its hosts is ticked, so either reply could
  // do damage.
  await Promise.all(held.map(({ release }) => release()));
  await app.settled();
  // The late acceptance must not open the records, the late domains must not replace the list, and
  // the choice made must still allow submitting.
  expect(await records().isVisible()).toBe(false);
  expect(await purge().locator('.el-checkbox').allInnerTexts()).toEqual(['shop.example.org']);
  expect(await button(purge(), '提交').isEnabled()).toBe(true);
  await button(purge(), '取消').click();
});

test('the report follows the newest choice, and a failure of its second request empties it', async () => {
  const figures = () => page.locator('main li .value').allInnerTexts();
  // Prepares the answer to the next analysis request only; later ones get the peer's usual reply.
  const replyWith = (bytes: number, requests: number) =>
    edgeOne.replyOnce('DescribeTimingL7AnalysisData', {
      Data: [
        {
          TypeValue: [
            { MetricName: 'l7Flow_outFlux', Sum: bytes },
            { MetricName: 'l7Flow_request', Sum: requests },
          ],
        },
      ],
    });
  await app.visit('/cloud/eo');
  await app.button('报表').click();
  // Without a credential there is nothing to ask for, and the figures stand at zero.
  await expect.poll(figures).toEqual(['0 B', '0 次']);
  await page.getByText('昨天').click();
  await app.choose('请选择云服务商凭证', '主账号');
  // The first choice has to finish both its requests, or the lists of calls below would depend on
  // timing.
  await expect.poll(() => sentTo('DescribeTimingL7OriginPullData')).toHaveLength(1);

  const late = edgeOne.faults.hold('/DescribeTimingL7AnalysisData');
  await app.choose('选择站点', 'example.org');
  await late.reached;
  edgeOne.faults.clear();
  // 1536 bytes are 1.5 times 1024, and 56,789 is 5.6789 times ten thousand, shown as 5.68.
  replyWith(1536, 56_789);
  await app.choose('请选择云服务商凭证', '备用账号');
  await expect.poll(figures).toEqual(['1.50 KB', '5.68 万次']);
  await late.release();
  await app.settled();
  expect(await figures()).toEqual(['1.50 KB', '5.68 万次']);
  await expect.poll(() => app.button('刷新').isEnabled()).toBe(true);
  const zonesOf = (action: ActionName) => sentTo(action).flatMap(({ ZoneIds }) => ZoneIds);
  // Changing the credential also returns the site from example.org to all sites, written as an
  // asterisk.
  expect(zonesOf('DescribeTimingL7AnalysisData')).toEqual(['*', 'zone-example.org', '*']);
  // The request for origin traffic comes after the first has been answered. The choice of
  // example.org was overtaken in between, so its second request was never sent.
  expect(zonesOf('DescribeTimingL7OriginPullData')).toEqual(['*', '*']);

  // The refusal takes effect on release, which leaves time to see the figures of the first request
  // before the second one fails.
  const origin = edgeOne.faults.hold('/DescribeTimingL7OriginPullData', { refuse: '回源数据暂不可用。' });
  replyWith(5, 9999);
  await app.button('刷新').click();
  // Below ten thousand the count is written in full with a separator, and a real five bytes has
  // decimals where the empty state has none.
  await expect.poll(figures).toEqual(['5.00 B', '9,999 次']);
  await origin.release();
  await app.shows('回源数据暂不可用。');
  await expect.poll(figures).toEqual(['0 B', '0 次']);
  expect(await app.button('刷新').isEnabled()).toBe(true);
  expect(JSON.stringify(app.log())).not.toContain(TENCENT_CREDENTIAL.config.secretKey);
});
