import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { DNS_CREDENTIALS, startDnsProviders, type DnsProviders } from './peers/dns/providers';

let providers: DnsProviders;
let app: App;
let page: Page;

/** With the ids 1 to 4. */
const CREDENTIALS = [...Object.values(DNS_CREDENTIALS), { ...DNS_CREDENTIALS.tencent, name: '备用账号' }];

beforeAll(async () => {
  // Comes first because the app is started with its settings and its certificate file. Node.js
  // reads NODE_EXTRA_CA_CERTS only when a process starts, so it could not be supplied later.
  providers = await startDnsProviders();
  app = await openApp({ settings: providers.settings, env: { NODE_EXTRA_CA_CERTS: providers.caFile } });
  page = app.page;
  // One after another, because the ids follow the order of creation and the tests refer to them by
  // number.
  for (const credential of CREDENTIALS)
    await page.evaluate((given) => api.credentialCreate(given), credential);
});
beforeEach(() => {
  // Empties the array in place, so whoever holds a reference to it sees the empty list too.
  providers.zone.records.length = 0;
  providers.faults.clear();
});
afterAll(() => Promise.all([app.close(), providers.stop()]));

const visitDomain = (path: string, credentialId: number) =>
  app.visit(`${path}?credentialId=${credentialId}&domainId=1&domain=example.com`);

const rows = () => page.locator('.el-table__row');
/**
 * Does not wait for rows and gives an empty list if there are none, which is why callers mostly
 * poll it.
 */
const hosts = () => rows().locator('td:first-child').allInnerTexts();
/**
 * The text may stand anywhere in the row, but it must fit one row only: a press on several matches
 * is an error in Playwright.
 */
const pressInRow = (text: string, name: string) =>
  rows().filter({ hasText: text }).getByRole('button', { name }).click();
const field = (name: string) => page.getByRole('dialog').getByLabel(name);
const closed = () => page.getByRole('dialog').waitFor({ state: 'hidden' });

async function search(keyword: string) {
  await page.getByPlaceholder('搜索主机记录').fill(keyword);
  await page.keyboard.press('Enter');
}

async function deleteRow(text: string) {
  await pressInRow(text, '删除');
  await app.dialog('确认删除').getByRole('button', { name: '删除' }).click();
  await closed();
}

function addHosts(count: number) {
  for (let index = 1; index <= count; index++)
    providers.zone.add({ host: `host${index}`, type: 'A', value: `10.0.0.${index}` });
}

test.each([
  ['/cloud/dnspod', '请选择腾讯云服务商凭证', '腾讯云', 600],
  ['/cloud/aliyun-dns', '请选择阿里云凭证', '阿里云', 600],
  ['/cloud/rainyun-dns', '请选择雨云凭证', '雨云', 300],
])('%s: a record is created, changed and deleted', async (path, picker, credential, ttl) => {
  // A record that the test never touches. At the end it must be the only one left, and unchanged.
  const neighbour = providers.zone.add({ domain: 'example.org', host: 'old', type: 'A', value: '10.0.0.9' });
  await app.visit(path);
  expect(await app.button('创建解析').isDisabled()).toBe(true);
  await app.choose(picker, credential);
  await app.choose('请选择域名', 'example.org');
  await expect.poll(hosts).toEqual(['old']);

  await app.button('创建解析').click();
  await app.button('创建').click();
  await app.shows('请输入记录值');
  await field('记录值').fill('not an address');
  await app.button('创建').click();
  // The dialog stays open after the refusal, and the same form is corrected and sent again.
  await app.shows('记录的值不正确');
  await field('主机记录').fill(' @ ');
  await field('记录值').fill(' 10.0.0.1 ');
  await app.button('创建').click();
  await expect.poll(hosts).toEqual(['old', '@']);
  await closed();
  expect(providers.zone.records[1]).toMatchObject({
    domain: 'example.org',
    type: 'A',
    value: '10.0.0.1',
    line: '默认',
    ttl,
  });

  await pressInRow('10.0.0.1', '编辑');
  expect(await field('记录类型').isDisabled()).toBe(true);
  await field('主机记录').fill('www');
  await app.choose('TTL', '1 天');
  await app.button('保存').click();
  await expect.poll(hosts).toEqual(['old', 'www']);
  await closed();
  // One day is 24 × 3600 = 86400 seconds. The value was not edited and has to stay as it was.
  expect(providers.zone.records[1]).toMatchObject({ value: '10.0.0.1', ttl: 86400 });

  await deleteRow('www');
  await expect.poll(hosts).toEqual(['old']);
  expect(providers.zone.records).toEqual([neighbour]);
});

test('a change leaves alone what the dialog does not offer', async () => {
  // The provider changes this very object, so the checks below see the result of the edit without
  // fetching the record again.
  const paused = providers.zone.add({
    host: 'a',
    type: 'TXT',
    value: 'v',
    paused: true,
    weight: 30,
    remark: '旧',
  });
  await visitDomain('/cloud/dnspod', 1);
  await pressInRow('禁用', '编辑');
  // The blank inside the name is what is refused. Going on to the next field is enough to bring
  // the message up, without a press on 保存.
  await field('主机记录').fill('a b');
  await field('备注').fill('');
  await app.shows('主机记录只能包含字母、数字和 @*-.');
  await field('主机记录').fill('_b');
  await app.button('保存').click();
  await closed();
  // The emptied remark has to arrive as an empty one and not count as unchanged, while the pause
  // and the weight, which were not edited, survive.
  expect(paused).toMatchObject({ host: '_b', paused: true, weight: 30, remark: '' });

  const mail = providers.zone.add({
    host: '@',
    type: 'MX',
    value: 'mx.example.com',
    priority: 80,
    line: '电信',
  });
  await app.visit('/cloud/aliyun-dns?credentialId=2&domainId=d-1');
  await pressInRow('mx.example.com', '编辑');
  await app.shows('编辑模式下不可修改');
  await field('记录值').fill('mail.example.com');
  await app.button('保存').click();
  await closed();
  // Only the value was edited; an update that left out the priority or the line could reset them.
  expect(mail).toMatchObject({ value: 'mail.example.com', priority: 80, line: '电信' });

  providers.zone.add({ host: '@', type: 'MX', value: 'mx.example.com', line: '电信' });
  // Saving without any change must close the dialog, so a record may not be taken for a duplicate
  // of itself. Only the later edit, which gives it the value of the other MX record, is refused.
  await pressInRow('mail.example.com', '编辑');
  await app.button('保存').click();
  await closed();
  await pressInRow('mail.example.com', '编辑');
  await field('记录值').fill('mx.example.com');
  await app.button('保存').click();
  await app.shows('已有另一条相同的解析记录');
  await app.button('取消').click();
  await closed();

  const server = providers.zone.add({ host: 'game', type: 'A', value: '10.0.0.1', product: 'rcs' });
  await visitDomain('/cloud/rainyun-dns', 3);
  await pressInRow('云服务器', '编辑');
  await field('记录值').fill('10.0.0.2');
  await app.button('保存').click();
  await closed();
  expect(server).toMatchObject({ value: '10.0.0.2', product: 'rcs' });
});

test('DNSPod steps through its pages and searches all of them', async () => {
  // A page holds 100 records, so the 101st stands alone on the second.
  addHosts(101);
  await visitDomain('/cloud/dnspod', 1);
  await app.button('下一页').click();
  await expect.poll(hosts).toEqual(['host101']);
  await app.shows('第 2 页');
  expect(await app.button('下一页').isDisabled()).toBe(true);

  await search(' host10 ');
  // One of the three matches is on the second page, so the search must have reached beyond the
  // page that was loaded. The blanks around the keyword are ignored.
  await expect.poll(hosts).toEqual(['host10', 'host100', 'host101']);
  await search('nothing');
  await app.shows('没有匹配的解析记录');
  await app.button('刷新').click();
  await expect.poll(() => rows().count()).toBe(100);
  expect(await page.getByPlaceholder('搜索主机记录').inputValue()).toBe('');

  providers.zone.add({ domain: 'example.org', host: 'other', type: 'A', value: '10.0.1.1' });
  await search('host');
  await app.button('下一页').click();
  await expect.poll(hosts).toEqual(['host101']);
  // Changing the domain must drop both the keyword and the page number: 'other' does not contain
  // 'host', and its list has no second page.
  await app.choose('请选择域名', 'example.org');
  await expect.poll(hosts).toEqual(['other']);
  await app.shows('第 1 页');
});

test('Rainyun searches the loaded page, and leaves a last page that has become empty', async () => {
  addHosts(102);
  await visitDomain('/cloud/rainyun-dns', 3);
  await app.shows('共 102 条数据');
  await page.locator('.btn-next').click();
  await expect.poll(hosts).toEqual(['host101', 'host102']);

  // Searching must send nothing here, since it only filters the loaded page. The later comparison
  // waits until the app has settled, so that a delayed request would be counted.
  const requests = providers.calls.length;
  await search('HOST102');
  await app.shows('共 1 条数据');
  await app.settled();
  expect(await hosts()).toEqual(['host102']);
  expect(providers.calls).toHaveLength(requests);

  await search('');
  await deleteRow('host102');
  await expect.poll(hosts).toEqual(['host101']);
  // Leaves exactly 100 records, so the second page no longer exists and the list has to fall back
  // to the first.
  await deleteRow('host101');
  await app.shows('共 100 条数据');
  expect(await rows().count()).toBe(100);
});

test('nothing of one domain or credential is shown under another', async () => {
  providers.zone.add({ host: 'first', type: 'A', value: '10.0.0.1' });
  providers.zone.add({ domain: 'example.org', host: 'second', type: 'A', value: '10.0.0.2' });
  const late = providers.faults.hold('/tencent/list');
  await visitDomain('/cloud/dnspod', 1);
  await late.reached;
  // Lets the next list be answered at once while the first one is still held back, so the replies
  // come in the wrong order.
  providers.faults.clear();
  await app.choose('请选择域名', 'example.org');
  await expect.poll(hosts).toEqual(['second']);
  await late.release();
  await app.settled();
  expect(await hosts()).toEqual(['second']);

  // Cleared so that only calls made after the change count. With no domain chosen yet, the domains
  // may be asked for but no records.
  providers.calls.length = 0;
  await app.choose('请选择腾讯云服务商凭证', '备用账号');
  await app.shows('请先选择凭证与域名');
  await expect.poll(() => providers.calls.map(({ operation }) => operation)).toEqual(['domains']);
  expect(await page.locator('main').innerText()).not.toContain('example.org');
});

test('a provider that fails leaves a way to try again, and what was typed', async () => {
  addHosts(1);
  providers.faults.set('/rainyun', { refuse: '正在维护' });
  await visitDomain('/cloud/rainyun-dns', 3);
  await page.locator('.failed', { hasText: '正在维护' }).waitFor();
  await expect.poll(() => app.log().map(({ title }) => title)).toContain('获取雨云域名精简列表');
  providers.faults.clear();
  await app.button('重试').click();
  await expect.poll(hosts).toEqual(['host1']);
  await app.choose('请选择域名', 'example.org');
  await app.shows('暂无解析记录');

  const broken = providers.faults.hold('/rainyun/create', { cut: true });
  await app.button('创建解析').first().click();
  await field('记录值').fill('10.0.0.7');
  await app.button('创建').click();
  // The request must be on its way before Escape is pressed. The dialog has to withstand that, or
  // the typed value would be lost when the connection breaks.
  await broken.reached;
  await page.keyboard.press('Escape');
  await broken.release();
  await page.getByText('请求雨云失败: 连接中断').waitFor();
  expect(await field('记录值').inputValue()).toBe('10.0.0.7');
  await app.button('取消').click();
  await closed();
});
