/*
 * Exercises the dashboard and process pages in a browser page against two live fleet peers, nodes
 * 1 and 2, and three further nodes that have no peer behind them. The app, the page and both peers
 * are opened once and shared, and only the peers' faults are cleared between tests, so stored data
 * carries over from one test to the next. A test typically gives a peer an answer or a fault, acts
 * through the page, and then checks what the page shows or what the peer was asked.
 */
import { mkdirSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let gateway: FleetPeer;
let shop: FleetPeer;
beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  gateway = await fleet.startNode(1, { remark: '网关' });
  shop = await fleet.startNode(2, { remark: '商城', type: '4' });
  await page.evaluate(async () => {
    for (const id of [3, 4, 5])
      await api.nodeAdd({ id, type: '2', address: `127.0.0.1:${id}`, remark: `停机 ${id}` });
  });
});
beforeEach(() => {
  gateway.faults.clear();
  shop.faults.clear();
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * An earlier message with the same text may not have faded yet, so the newest one is awaited.
 */
const toast = (text: string) => page.locator('.el-message', { hasText: text }).last().waitFor();
const main = () => page.locator('main').innerText();

test('the overview tells how each node is, and leads to the history of the one that is pressed', async () => {
  // Without an api_version or any disk and network figures, this reply has to give the hint about
  // a node that is not upgraded. The 23.4 is shown as 23%.
  gateway.answer('GET /system', () => good({ cpu: 23.4, memory: 61 }));
  // A failed collection must not hide the rest: the tile says 采集失败 and still shows the disk at 91%
  // and the upload as 3.00 MB/s.
  shop.answer('GET /system', () =>
    good({ api_version: 3, cpu: 5, memory: 6, disk: 91, upload_mbps: 3, collect_ok: false }),
  );
  await app.visit('/dashboard/overview');
  const tile = (name: string) => page.locator('.tile', { hasText: name });
  await expect.poll(() => tile('停机 3 (3)').innerText()).toContain('离线');
  expect(await tile('停机 3 (3)').getAttribute('title')).toContain('连接被拒绝');
  const old = await tile('网关 (1)').innerText();
  for (const text of ['被控', '在线', '23%', '61%', '节点未升级，暂无磁盘与网速数据'])
    expect(old).toContain(text);
  const unmeasured = await tile('商城 (2)').innerText();
  for (const text of ['虚拟化', '采集失败', '91%', '3.00 MB/s']) expect(unmeasured).toContain(text);
  // The figures add up to the five nodes, 1 + 3 + 0 + 1, and the 3 matches the nodes without a
  // peer.
  expect((await page.locator('.el-statistic__content').allInnerTexts()).map(Number)).toEqual([1, 3, 0, 1]);

  // count() does not wait. It means something here because the tiles of this page have already
  // been read above; node 5 is on the second page.
  expect(await tile('停机 5').count()).toBe(0);
  await page.locator('.el-pager').getByText('2').click();
  await tile('停机 5 (5)').waitFor();
  await page.locator('.el-pager').getByText('1').click();
  await tile('商城 (2)').click();
  await page.locator('main .el-select__wrapper', { hasText: '商城 (2)' }).waitFor();
  await page.getByText('CPU 使用率 (%)').waitFor();
});

test('a reminder is kept until it is stored, and none is lost to a list that could not be read', async () => {
  const file = join(app.data, 'matters', 'matters.json');
  // A time one millisecond in the past makes this reminder overdue at once, which the notice about
  // one expired item relies on further down.
  await page.evaluate(() =>
    api.mattersSave({ data: [{ id: 'a', title: '续费域名', time: Date.now() - 1, isUrgent: true }] }),
  );
  const { data: before } = await page.evaluate(() => api.mattersList());
  // A directory takes the place of the file, so that reading it fails with EISDIR. The file has to
  // go first, because mkdirSync throws on a path that exists.
  rmSync(file);
  mkdirSync(file);
  await app.visit('/dashboard/overview');
  await app.button('新增待办').click();
  // One character over the limit of 64: the form has to accept the typing and refuse the saving.
  await page.getByPlaceholder('请输入事项标题').fill('题'.repeat(65));
  await page.getByPlaceholder('请输入事项详细内容').fill('细节');
  await page.getByPlaceholder('选择日期时间').fill('2099-01-02 03:04');
  await page.keyboard.press('Enter');
  await app.button('保存').click();
  await page.getByText('标题最多 64 个字符').waitFor();
  await page.getByPlaceholder('请输入事项标题').fill('核对备份');
  await app.button('保存').click();
  await toast('EISDIR');
  expect(await page.getByPlaceholder('请输入事项标题').inputValue()).toBe('核对备份');

  // The list is put back as it was while the dialog stays open, so the next press saves the same
  // form without anything being typed again.
  rmSync(file, { recursive: true });
  await page.evaluate((data) => api.mattersSave({ data }), before);
  await app.button('保存').click();
  await toast('新增成功');
  const titles = () => page.evaluate(async () => (await api.mattersList()).data.map(({ title }) => title));
  // Both titles are there, the new one in front. A save that had taken the unreadable list for an
  // empty one would have lost the old title.
  expect(await titles()).toEqual(['核对备份', '续费域名']);
  await page.getByText('存在 1 条已过期事项').waitFor();
  await page.getByText('2099-01-02 03:04').waitFor();

  await page.locator('.tile', { hasText: '续费域名' }).hover();
  // The press goes to the last such button on the page, and the question, which quotes the title,
  // proves that it belonged to the overdue reminder.
  await app.button('删除').last().click();
  await page.getByText('确定要删除事项 "续费域名" 吗？').waitFor();
  await app.button('确定').click();
  await toast('删除成功');
  expect(await titles()).toEqual(['核对备份']);
});

test('the history of one node never stands under the name of another', async () => {
  await app.visit('/dashboard/resource?nodeId=1');
  await page.getByText('/data').waitFor();
  await page.getByText('AMD EPYC').waitFor();
  // The tab keeps the node for the next look at it.
  expect(page.url()).toContain('?nodeId=1');
  expect(await app.button('AI 分析').isEnabled()).toBe(true);

  // Both faults are in place before the node is changed, so neither the charts nor the disks of
  // node 2 can arrive and cover what was left from node 1.
  shop.faults.set('/monitor', { refuse: '监控数据库正在维护' });
  shop.faults.set('/system/disks', { missing: true });
  await app.pickNode('商城 (2)');
  await page.locator('main').getByText('获取监控数据失败: 监控数据库正在维护').waitFor();
  // Read once, after the failure is shown. By then the processor, the charts and the disk path of
  // node 1 must all be gone.
  expect(await main()).not.toMatch(/EPYC|CPU 使用率|\/data/);
  expect(await app.button('AI 分析').isDisabled()).toBe(true);

  shop.faults.clear();
  await app.button('重试').click();
  await page.getByText('分钟', { exact: true }).click();
  await expect
    .poll(() => shop.calls.at(-1)?.path)
    .toMatch(/^\/monitor\?day_offset=0&granularity=minute&hour=\d+$/);
  // nth counts from zero, so this waits for a fourth chart.
  await page.locator('canvas').nth(3).waitFor();
  await app.button('AI 分析').click();
  await page.getByText('已载入页面上下文').waitFor();
});

test('processes come from the chosen node only, and a failure ends their refreshing', async () => {
  // Returns a handler, not a reply. Both nodes use pid 7, so the name alone tells whose process is
  // shown.
  const only = (name: string) => () => good({ processes: [{ pid: 7, name, cmd: name, cpu: 1 }] });
  gateway.answer('GET /processes', only('nginx'));
  shop.answer('GET /processes', only('mysqld'));
  const late = gateway.faults.hold('/processes');
  await app.visit('/system/process');
  await app.pickNode('网关 (1)');
  // The node may be changed only once the first request has arrived at the gateway; otherwise
  // there would be no late reply to test.
  await late.reached;
  await app.pickNode('商城 (2)');
  await page.getByRole('cell', { name: 'mysqld' }).first().waitFor();
  await late.release();
  // Gives the released reply time to be handled. Without this the next check could pass before
  // nginx had any chance to appear.
  await app.settled();
  expect(await main()).not.toContain('nginx');

  await page.getByText('自动刷新 (20s)').click();
  await toast('已开启自动刷新（20秒）');
  shop.faults.set('/processes', { refuse: '正在维护' });
  // A press brings the failure on at once instead of after the 20 seconds of the interval. It must
  // empty the table and turn the switch off.
  await page.locator('main').getByRole('button', { name: '刷新', exact: true }).click();
  await toast('加载进程失败: 正在维护');
  expect(await main()).not.toContain('mysqld');
  expect(await page.getByRole('switch').isChecked()).toBe(false);
});
