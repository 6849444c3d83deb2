/*
 * Drives the cluster pages in a running app against a simulated L2 master and simulated DNS
 * providers, then checks both what the window shows and which requests reached the master. The
 * app, the master and the provider's zone are shared by all tests and keep their contents, so the
 * tests depend on their order: the configuration saved by one is the starting point of the next,
 * until the last but one clears it. Only the master's faults and its recorded calls are reset in
 * between.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { DNS_CREDENTIALS, startDnsProviders, type DnsProviders } from './peers/dns/providers';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

let providers: DnsProviders;
let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let master: FleetPeer;

beforeAll(async () => {
  providers = await startDnsProviders();
  app = await openApp({
    settings: providers.settings,
    env: { NODE_EXTRA_CA_CERTS: providers.caFile },
  });
  page = app.page;
  fleet = fleetOf(page);
  master = await fleet.startL2();
  // Created one after the other so that 主账号 gets id 1. Later tests rely on that number, both in
  // the expected credential_id and when they delete credential 1.
  for (const name of ['主账号', '备用账号'])
    await page.evaluate((given) => api.credentialCreate(given), { ...DNS_CREDENTIALS.rainyun, name });
});
beforeEach(() => {
  // Faults on the DNS providers are not covered here; a test that sets one has to clear it itself.
  master.faults.clear();
  master.calls.length = 0;
});
afterAll(async () => {
  // The fleet works through the page, so it is stopped while the app is still open.
  await Promise.all([fleet.stop(), providers.stop()]);
  await app.close();
});

const rows = () => page.locator('.el-table__row');
const card = (name: string) => page.getByRole('group', { name, exact: true });
const field = (name: string) => page.getByRole('dialog').getByRole('textbox', { name });
/**
 * Polls because a dialog takes a moment to go. Role queries skip hidden elements, so a dialog that
 * stays in the DOM unseen counts as closed.
 */
const closed = () => expect.poll(() => page.getByRole('dialog').count()).toBe(0);
const asked = () => master.calls.map(({ path }) => path);
/**
 * In order of arrival, and with refused requests included. Compared through toMatchObject the list
 * must also have the expected length, so one write too many fails a test.
 */
const writes = () => master.calls.filter(({ method }) => method !== 'GET');

async function openConfig() {
  await app.button('配置').click();
  // Waits for a control inside the dialog before a test goes on. Tests that have nothing stored,
  // or that hold the reading, click 配置 themselves instead.
  await app.button('清空配置').waitFor();
}
async function cancel() {
  await app.button('取消').click();
  await closed();
}

test('the monitor pages its nodes and tasks, and shows a node in detail', async () => {
  await app.visit('/dashboard/cluster');
  const tiles = () => card('节点监控').locator('.tile');
  // 20 tiles here and 3 on the next page make 23 nodes, so the 21 online ones cannot be a count of
  // the tiles on one page.
  await expect.poll(() => tiles().count()).toBe(20);
  await card('在线节点').getByText('21').waitFor();
  await button(card('节点监控'), '下一页').click();
  await expect.poll(() => tiles().count()).toBe(3);
  await tiles().first().click();
  await app.dialog('节点详情 - 921').getByText('7.8 GB').waitFor();
  await page.keyboard.press('Escape');
  await closed();

  await button(card('探测任务'), '下一页').click();
  // The filter is set while page 2 is shown. The request must start again at page 1, and the 6
  // failed tasks fit on one page, so the button for the next one disappears.
  await page.getByText('仅失败').click();
  await expect.poll(() => rows().count()).toBe(6);
  expect(asked()).toContain('/probe/tasks?page=1&status=failed');
  expect(await button(card('探测任务'), '下一页').count()).toBe(0);
});

test('a refusing L2 master is no all-clear, and an id stays one segment', async () => {
  master.faults.set('/probe', { missing: true });
  master.faults.set('/node/summary', { refuse: '数据库繁忙', status: 500 });
  // Put into a path as it stands, this id would turn /node/../key/list into /key/list. Encoded,
  // its slashes become %2F and it remains a single segment.
  master.answer('GET /node/list', () => good([{ node_id: '../key/list', online: false }], { total: 1 }));
  await app.visit('/dashboard/cluster');
  await app.shows('获取统计摘要失败: 数据库繁忙');
  await app.shows('获取探测任务失败: HTTP 404');
  // A failed reading must not look like an empty list; the text for no tasks would tell the
  // operator that all is well.
  expect(await page.getByText('暂无探测任务').count()).toBe(0);

  await page.locator('.tile').click();
  await app.shows('获取节点详情失败: 节点不存在');
  expect(asked()).toContain('/node/..%2Fkey%2Flist');
  await page.keyboard.press('Escape');
  await closed();
});

test('the switch is enabled: credential, configuration and fallback address go out in that order', async () => {
  await app.visit('/cluster/dnsswitch');
  await app.button('配置').click();
  await app.choose('雨云凭证', '备用账号');
  await app.choose('域名', 'example.org');
  // The blanks around the host are dropped both in the preview and in the saved body, which holds
  // 'relay'.
  await field('主机记录').fill(' relay ');
  await app.shows('relay.example.org');
  // Another credential has other domains, so the chosen one is dropped and the preview falls back
  // to its placeholder until a domain is picked again.
  await app.choose('雨云凭证', '主账号');
  await app.shows('（填写完整后显示）');
  await app.choose('域名', 'example.com');
  await page.getByRole('dialog').getByText('启用', { exact: true }).click();

  // The leading zero makes this address invalid. It is rejected before anything is sent: the list
  // of writes below has no trace of this attempt.
  await field('保底 IP').fill('01.2.3.4');
  await app.button('保存并启用').click();
  await app.shows('保底 IP 格式无效：需为合法 IPv4 地址，留空表示关闭');
  await field('保底 IP').fill('192.0.2.1');
  master.faults.set('/credential', { refuse: '凭证库已锁定', status: 500 });
  await app.button('保存并启用').click();
  await app.shows('凭证库已锁定');
  master.faults.clear();
  await app.button('保存并启用').click();
  await app.shows('运行中');
  await app.shows('保底运行');
  // The first entry is the refused credential, after which nothing else went out. The retry sends
  // the credential again, and only then the configuration and the fallback address.
  expect(writes()).toMatchObject([
    { path: '/credential/save' },
    { path: '/credential/save', body: { id: 1 } },
    { path: '/dnsswitch/config', body: { enabled: true, credential_id: 1, domain_id: 1, host: 'relay' } },
    { path: '/dnsswitch/fallback', body: { fallback_ip: '192.0.2.1' } },
  ]);
  await closed();
});

test('a cancelled host is never saved, and a typed fallback address never counts as stored', async () => {
  await app.visit('/cluster/dnsswitch');
  await openConfig();
  await app.shows('relay.example.com');
  await field('主机记录').fill('other');
  await field('保底 IP').fill('192.0.2.9');
  await cancel();

  master.faults.set('/dnsswitch/fallback', { missing: true });
  // Keeps the request waiting at the master, so that the dialog can be looked at in the middle of
  // its reading. Saving at that moment could write values that are not the stored ones.
  const reading = master.faults.hold('/dnsswitch/config');
  await app.button('配置').click();
  await reading.reached;
  expect(await app.button('保存并启用').isDisabled()).toBe(true);
  await reading.release();
  await app.button('保存并启用').click();
  await app.shows('L2 版本过低，不支持保底 IP（调度配置已保存）');
  expect(writes().slice(1)).toMatchObject([
    { body: { host: 'relay' } },
    { body: { fallback_ip: '192.0.2.9' } },
  ]);
  await cancel();
});

test('records are added, changed and deleted; a refused switch or line goes back', async () => {
  await app.visit('/cluster/dnsswitch');
  async function add(address: string) {
    await field('IP 地址').fill(address);
    await page.getByRole('spinbutton').fill('443');
    // Turning the wheel over a focused number field can step its value in a browser. The saved
    // check_port must still be 443.
    await page.getByRole('spinbutton').hover();
    await page.mouse.wheel(0, 100);
    await app.button('添加').click();
  }
  await app.button('新增').click();
  // The address is empty too, but the port is complained about first. An empty port and a
  // fractional one get different messages.
  await app.button('添加').click();
  await app.shows('请输入探测端口');
  await page.getByRole('spinbutton').fill('8.5');
  await app.button('添加').click();
  await app.shows('端口必须为 1-65535 的整数');
  await add('999.0.0.1');
  await app.shows('IP 地址无效: 999.0.0.1');
  await add(' 203.0.113.1 ');
  await closed();
  expect(writes().at(-1)!.body).toEqual({ ip_type: 'ipv4', ip_address: '203.0.113.1', check_port: 443 });
  const first = rows().first();
  await first.getByText('待检测').waitFor();

  // With a single record, moving it off the default line would leave none there, so the choice is
  // refused and the row shows 默认 again.
  await app.choose('203.0.113.1 的线路', '境外');
  await app.shows('需至少保留一条默认线路记录');
  await first.getByText('默认').waitFor();

  await app.button('新增').click();
  await add('198.51.100.2');
  await closed();
  await app.shows('2/20');
  // With a second record on the default line the move is allowed, but now the master answers 404
  // for record 1. The line gets a warning about missing support, the switch an error, and the
  // switch returns to on.
  master.faults.set('/dnsswitch/records/1', { missing: true });
  await app.choose('203.0.113.1 的线路', '境外');
  await page.locator('.el-message--warning', { hasText: '暂不支持分线路解析' }).waitFor();
  await first.locator('.el-switch').click();
  await app.shows('切换失败');
  expect(await first.getByRole('switch').getAttribute('aria-checked')).toBe('true');

  master.faults.clear();
  await app.choose('203.0.113.1 的线路', '境外');
  await first.getByText('正常', { exact: true }).waitFor();
  await first.getByText('境外').waitFor();
  await app.button('自动').click();
  await card('调度事件').getByRole('listitem').first().getByText('198.51.100.2 探测失败').waitFor();

  await button(first, '编辑').click();
  await page.getByRole('spinbutton').fill('80');
  await app.button('保存').click();
  // A new port makes the former result worthless: the row goes from 正常 back to 待检测. Waiting for it
  // also ensures that the write has arrived before its body is checked.
  await first.getByText('待检测').waitFor();
  expect(writes().at(-1)!.body).toEqual({ ip_type: 'ipv4', ip_address: '203.0.113.1', check_port: 80 });
  await button(first, '删除').click();
  await app.button('确定').click();
  await app.shows('1/20');
});

test('a host that is in use is handed over only after a question', async () => {
  const { zone, faults } = providers;
  await page.evaluate(() => {
    const body = { ip_type: 'ipv6', ip_address: '2001:db8::1', check_port: 443 };
    return api.l2Http({ method: 'POST', path: '/dnsswitch/records', body });
  });
  // The record made above is itself a write, and this test later expects that there were none.
  master.calls.length = 0;
  // Puts a hundred records of another host ahead of those of 'shop', so the check has to find its
  // host behind them.
  for (let index = 0; index < 100; index++) zone.add({ host: 'other', type: 'A', value: `10.0.0.${index}` });
  // The same address as the probe record 2001:db8::1 in another spelling, so the question must not
  // name it. Nor may it name the TXT record, which is no address.
  zone.add({ host: 'shop', type: 'AAAA', value: '2001:DB8:0::1' });
  zone.add({ host: 'shop', type: 'TXT', value: 'text' });
  await app.visit('/cluster/dnsswitch');
  await openConfig();
  await field('主机记录').fill('shop');
  // Added after the host was typed, so it is found only if the zone is read at the moment of
  // saving.
  zone.add({ host: 'shop', type: 'A', value: '203.0.113.80' });
  await app.button('保存并启用').click();
  await app.shows(
    'shop.example.com 现有的解析 203.0.113.80 不在探测记录中，启用后会被 L2 删除。仍要使用的地址，请先加入探测记录。',
  );
  await app.dialog('启用确认').getByRole('button', { name: '取消' }).click();
  await app.dialog('启用确认').waitFor({ state: 'hidden' });

  const reading = faults.hold('/rainyun/list');
  await app.button('保存并启用').click();
  await reading.reached;
  // Leaves the page while the zone is still being read. The answer then has no dialog to ask its
  // question in, so the outcome is reported as a message and nothing is written.
  await app.visit('/about');
  await reading.release();
  await page.getByText('调度配置没有保存：shop.example.com 现有的解析 203.0.113.80').waitFor();
  expect([await page.getByRole('dialog').count(), writes()]).toEqual([0, []]);

  await app.visit('/cluster/dnsswitch');
  await openConfig();
  await field('主机记录').fill('shop');
  faults.set('/rainyun/list', { refuse: '请求过于频繁' });
  await app.button('保存并启用').click();
  await page.getByText('没能读取 shop.example.com 现有的解析（请求过于频繁）').waitFor();
  await app.button('仍然启用').click();
  await closed();
  expect(writes().at(-1)).toMatchObject({ path: '/dnsswitch/config', body: { host: 'shop' } });

  await openConfig();
  await app.shows('shop.example.com');
  // The host is already the stored one, so no question may come. The provider still refuses its
  // list here; a check of the zone would bring up the question and keep the dialog open.
  await app.button('保存并启用').click();
  await closed();
  faults.clear();
});

test('with its credential gone the switch can only be turned off, or cleared', async () => {
  await page.evaluate(() => api.credentialDelete(1));
  await app.visit('/cluster/dnsswitch');
  await openConfig();
  await app.shows('配置中的凭证已被删除：可正常关闭功能；重新启用前请先选择有效凭证');
  expect(await app.button('保存并启用').isDisabled()).toBe(true);
  await page.getByRole('dialog').getByText('关闭', { exact: true }).click();
  // Set only after the dialog has read its configuration from the same path, so it is the saving
  // that waits.
  const saving = master.faults.hold('/dnsswitch/config');
  await app.button('保存').click();
  await saving.reached;
  expect(await app.button('取消').isDisabled()).toBe(true);
  await saving.release();
  await app.shows('未启用');
  // Turning off sends this one request, without saving a credential first, and it keeps the ids of
  // the former choice.
  expect(writes()).toMatchObject([{ body: { enabled: false, credential_id: 1, domain_id: 1 } }]);
  expect(await page.getByText('凭证不存在').count()).toBe(0);
  await closed();

  await openConfig();
  // Leaves the master without a configuration, which is how the next test finds it.
  await app.button('清空配置').click();
  await app.button('确定清空').click();
  await app.shows('未配置');
  await closed();
});

test('an old L2 master has no lines, or no switch at all', async () => {
  master.faults.set('/dnsswitch/fallback', { missing: true });
  master.faults.set('/dnsswitch/config', { missing: true });
  await app.visit('/cluster/dnsswitch');
  await app.button('配置').click();
  await app.shows('L2 版本过低（无 DNS 调度接口），请升级 L2 后再使用');
  await app.shows('（L2 版本较低：分线路解析与保底 IP 需升级 L2 后可用）');
  // The missing controls are counted only after both messages are there; earlier, a count of 0
  // could just mean that the dialog was not drawn yet.
  expect(await field('保底 IP').count()).toBe(0);
  expect(await page.getByText('线路', { exact: true }).count()).toBe(0);
});
