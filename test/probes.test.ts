import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';
import { addSampleProbes } from './peers/fleet/sample-probes';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let east: FleetPeer;
let west: FleetPeer;
let empty: FleetPeer;
beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  east = await fleet.startNode(1, { remark: '华东' });
  west = await fleet.startNode(2, { remark: '华西', type: '3' });
  empty = await fleet.startNode(3, { remark: '新节点', type: '2' });
  await addSampleProbes(page, 1);
  await addSampleProbes(page, 2);
});
beforeEach(() => {
  for (const node of [east, west, empty]) {
    node.faults.clear();
    node.calls.length = 0;
  }
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const main = () => page.locator('main');
const row = (name: string) => page.getByRole('row', { name });
const figure = (label: string) => page.getByRole('listitem', { name: label }).innerText();
const paths = (node: FleetPeer) => node.calls.map(({ path }) => path);
const writes = (node: FleetPeer) =>
  node.calls.filter(({ method }) => method !== 'GET').map(({ method, path, body }) => [method, path, body]);

async function openOn(node: string, path: string) {
  await app.visit(path);
  await app.pickNode(node);
}

test('a probe of each kind is defined, and a refused one keeps what was typed', async () => {
  await openOn('新节点', '/system/probe-task');
  const form = app.dialog('新增探测任务');
  async function begin(type: string, name: string, target: string) {
    await app.button('创建任务').first().click();
    await form.getByText(type, { exact: true }).click();
    await form.getByLabel('任务名称').fill(name);
    await form.getByLabel('目标地址').fill(target);
  }
  async function create() {
    await button(form, '创建').click();
    await form.waitFor({ state: 'hidden' });
  }

  await begin('TCP 连通', ' 数据库 ', '192.0.2.1');
  await form.getByLabel('超时时间').fill('');
  await button(form, '创建').click();
  await app.shows('请设置超时时间');
  await form.getByLabel('超时时间').fill('5');
  await button(form, '创建').click();
  await app.shows('目标地址应为 host:port');
  await form.getByLabel('目标地址').press('End');
  await form.getByLabel('目标地址').pressSequentially('：3306');
  await create();

  await begin('HTTP 状态', '首页', 'https://example.com/');
  await form.getByLabel('期望状态码').fill('204');
  await form.getByLabel('执行间隔').fill('100');
  await create();

  await begin('HTTP 状态', '解析', 'example.com');
  await form.getByLabel('期望状态码').fill('204');
  await form.getByText('DNS 解析').click();
  await create();

  await begin('TLS 证书', '证书', 'example.com:443');
  await form.getByLabel('最小天数').fill('30');
  await create();

  const usual = { expect: '', timeout: 5, interval: 60, enabled: true };
  const certificate = { ...usual, name: '证书', type: 'tls_cert', target: 'example.com:443', expect: '30' };
  expect(writes(empty).slice(1)).toEqual(
    [
      { ...usual, name: '数据库', type: 'tcp', target: '192.0.2.1:3306' },
      { ...usual, name: '首页', type: 'http', target: 'https://example.com/', expect: '204', interval: 100 },
      { ...usual, name: '解析', type: 'dns', target: 'example.com' },
      certificate,
    ].map((body) => ['POST', '/probe/tasks', body]),
  );

  await button(row('证书'), '编辑').click();
  const editor = app.dialog('编辑探测任务');
  expect(await editor.getByRole('radio', { name: 'DNS 解析' }).isDisabled()).toBe(true);
  await editor.getByLabel('任务名称').fill('商城证书');
  await button(editor, '保存').click();
  await row('商城证书').waitFor();
  expect(writes(empty).at(-1)).toEqual(['PUT', '/probe/tasks/4', { ...certificate, name: '商城证书' }]);

  await button(row('商城证书'), '删除').click();
  await app.shows('确定删除探测任务「商城证书」吗？关联的历史数据也会一并删除。');
  await app.button('确定').click();
  await row('商城证书').waitFor({ state: 'detached' });
  expect(writes(empty).at(-1)).toEqual(['DELETE', '/probe/tasks/4', undefined]);
});

test("a switch moves only on success, and never on another node's task of the same id", async () => {
  await openOn('华东', '/system/probe-task');
  const toggle = row('主数据库').locator('.el-switch');
  const isOn = () => toggle.getByRole('switch').isChecked();

  east.faults.set('/probe/tasks/2', { refuse: '' });
  await toggle.click();
  await app.shows('切换失败');
  expect(await isOn()).toBe(true);

  const late = east.faults.hold('/probe/tasks/2');
  await toggle.click();
  await late.reached;
  await app.pickNode('华西');
  await toggle.waitFor();
  await late.release();
  await app.settled();
  expect(await isOn()).toBe(true);
  expect(writes(west)).toEqual([]);

  await toggle.click();
  await expect.poll(isOn).toBe(false);
  const definition = { name: '主数据库', type: 'tcp', target: '192.0.2.10:3306', expect: '' };
  expect(writes(west)).toEqual([
    ['PUT', '/probe/tasks/2', { ...definition, timeout: 5, interval: 30, enabled: false }],
  ]);

  west.faults.set('/probe/tasks', { refuse: 'Bad Gateway', status: 502 });
  await app.button('刷新').click();
  await main().getByText('被控连接失败').waitFor();
  expect(await row('主数据库').count()).toBe(0);
});

test('a node is linked to the L2 master, paused and unlinked, but not while its link is unknown', async () => {
  await openOn('华东', '/system/probe-task');
  const drawer = app.dialog('L2 上报设置');
  async function reopen() {
    await drawer.locator('.el-drawer__close-btn').click();
    await drawer.waitFor({ state: 'hidden' });
    await app.button('L2 上报').click();
  }
  await app.button('L2 上报').click();
  await app.shows('主控尚未配置 L2 主控信息');

  const master = await fleet.startL2();
  await reopen();
  await app.button('下发并启用').click();
  await app.button('暂停上报').click();
  await app.button('恢复上报').click();
  await app.shows('已恢复');

  east.faults.set('/l2/config', { missing: true });
  await reopen();
  await drawer.getByText('读取被控 L2 配置失败: HTTP 404').waitFor();
  expect(await drawer.locator('.el-button').allInnerTexts()).toEqual(['重试']);
  east.faults.clear();
  await button(drawer, '重试').click();

  await app.button('删除配置').click();
  await app.button('确定').click();
  await drawer.getByText('未配置').waitFor();
  const link = { host: '127.0.0.1', port: master.port, node_id: '1', agent_key: expect.any(String) };
  expect(writes(east)).toEqual([
    ['PUT', '/l2/config', link],
    ['PATCH', '/l2/config', { enabled: false }],
    ['PATCH', '/l2/config', { enabled: true }],
    ['DELETE', '/l2/config', undefined],
  ]);
  expect(writes(master)).toEqual([['POST', '/key/generate', { node_id: '1' }]]);
});

test("the probe dashboard charts one node's task, and forgets it with the node", async () => {
  east.faults.set('/probe/tasks', { refuse: '正在维护' });
  await openOn('华东', '/dashboard/probe');
  await page.locator('.task').click();
  await app.shows('正在维护');
  await page.keyboard.press('Escape');
  east.faults.clear();
  await app.choose('探测任务', '旧版接口 (TCP)');
  await app.choose('时间范围', '近 7 天');
  await expect.poll(() => figure('总探测')).toContain('10080');
  expect(await figure('可用率')).toContain('0.0%');

  east.faults.set('/probe/tasks/5', { missing: true });
  await app.button('刷新').click();
  await app.shows('获取数据失败');
  expect(await figure('总探测')).toContain('-');

  west.calls.length = 0;
  await app.pickNode('华西');
  await app.shows('请选择一个探测任务');
  await app.choose('探测任务', '商城证书 (TLS证书)');
  await expect.poll(() => figure('总探测')).toContain('168');
  expect(paths(west)).toEqual(['/probe/tasks?option=dropdown', '/probe/tasks/4/metrics?range=7d']);
});

test('the traffic report follows its filters, starts afresh on another node and goes to the assistant', async () => {
  await openOn('华东', '/dashboard/web-chart');
  await app.choose('站点域名', 'shop.example.com');
  await app.choose('日志文件', 'access-previous.log');
  await main().getByText('分钟', { exact: true }).click();
  await app.choose('小时', '00 时');
  await expect
    .poll(() => paths(east).at(-1))
    .toBe('/caddy/log/analysis?file=access-previous.log&domain=shop.example.com&granularity=minute&hour=0');
  await page.locator('canvas').nth(3).waitFor();

  west.faults.set('/caddy', { missing: true });
  await app.pickNode('华西');
  await app.shows('获取文件列表失败: HTTP 404');
  await app.shows('获取数据失败');
  await expect
    .poll(() => paths(west).toSorted())
    .toEqual(['/caddy/log/analysis?file=access.log&granularity=minute&hour=0', '/caddy/log/files']);
  expect(await page.locator('body').textContent()).not.toMatch(/access-previous|shop\.example|总请求/);
  await app.button('问 AI').click();
  await app.shows('暂无分析数据，当前被控可能不是新版本，请升级后重试');

  west.faults.clear();
  const url = '/<img src=x onerror="document.title=1"><b>bold</b>';
  west.answer('GET /caddy/log/analysis', () =>
    good({
      summary: { total: 12_345, status200: 12_345 },
      topIps: [
        { ip: '192.0.2.1', requests: 3000, bandwidth: 512 },
        { ip: '192.0.2.2', requests: 1000, bandwidth: 1536 },
      ],
      topUrls: [{ url, requests: 1 }],
      aiReport: '日志报告',
    }),
  );
  await app.button('刷新').click();
  await main().getByText('流量', { exact: true }).click();
  const addresses = await page.getByRole('group', { name: 'Top IP' }).getByRole('listitem').allTextContents();
  expect(addresses).toEqual(['1192.0.2.1512 B25.0%', '2192.0.2.21.50 KB75.0%']);
  await main().getByText(url).hover();
  await page.getByRole('tooltip').getByText(url).waitFor();

  const ring = page.getByRole('img', { name: '状态码分布' });
  // The slice is still growing at first, and only a movement over it counts.
  await expect
    .poll(async () => {
      await ring.hover({ position: { x: 110, y: 60 } });
      return page.getByRole('tooltip').getByText('200: 1.2万 (100.0%)').isVisible();
    })
    .toBe(true);

  await app.button('问 AI').click();
  await page.getByText('已载入页面上下文').waitFor();
});
