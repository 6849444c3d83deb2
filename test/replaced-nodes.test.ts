import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let production: FleetPeer;
let testMachine: FleetPeer;
const addresses: string[] = [];

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  production = await fleet.startNode(1, { remark: '生产库' });
  testMachine = await fleet.startNode(2, { remark: '备用' });
  production.containers.run({ name: 'orders', image: 'mysql:8' });
  testMachine.containers.run({ name: 'sandbox', image: 'nginx' });
  for (const { address } of await page.evaluate(() => api.nodeList())) addresses.push(address);
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const picker = () => page.locator('.el-select', { has: page.getByRole('combobox', { name: '请选择节点' }) });
const change = (field: 'address' | 'remark', value: string) =>
  page.evaluate((wanted) => api.nodeUpdate({ id: 1, ...wanted }), { field, value });

test('a picker names the server that its id leads to, and offers a new one', async () => {
  await app.visit('/node/container');
  await app.shows('orders');
  await app.shows('生产库 (1)');

  await app.visit('/about');
  await page.evaluate(async (address) => {
    await api.nodeDelete(1);
    await api.nodeDelete(2);
    await api.nodeAdd({ id: 1, type: '1', address, remark: '测试机' });
  }, addresses[1]!);
  await app.visit('/node/container');
  await app.shows('sandbox');
  await app.shows('测试机 (1)');

  await page.evaluate(() => api.nodeAdd({ id: 3, type: '1', address: '127.0.0.1:1', remark: '新机' }));
  await picker().click();
  await page.getByRole('option', { name: '新机 (3)' }).waitFor();
  await page.keyboard.press('Escape');
});

test('a page starts anew when another server takes the id that it works on; a new name changes only the name', async () => {
  await page.getByPlaceholder('搜索').first().fill('sand');
  const before = testMachine.calls.length;
  await change('remark', '练习机');
  await expect.poll(() => picker().textContent()).toContain('练习机 (1)');
  await app.settled();
  expect(testMachine.calls.length).toBe(before);

  await change('address', addresses[0]!);
  await app.shows('orders');
  expect(await page.getByText('sandbox', { exact: true }).count()).toBe(0);
  await app.shows('节点“练习机 (1)”已变更或被移除，页面已重新载入');
});

test('the task queue leaves a node that is another server now', async () => {
  await app.visit('/tasks/queue');
  await app.choose('选择目标', '练习机 (1)');
  const target = page.locator('.el-select', { has: page.getByRole('combobox', { name: '选择目标' }) });
  await expect.poll(() => target.textContent()).toContain('练习机 (1)');
  await change('address', addresses[1]!);
  await expect.poll(() => target.textContent()).toContain('主控（本机）');
});

test('a form loaded from a server updates nothing on the next one of that id', async () => {
  await app.visit('/node/container-editor?name=sandbox&nodeId=1');
  await app.shows('更新模式');
  await app.visit('/about');
  await change('address', addresses[0]!);
  await app.visit('/node/container-editor');
  await app.shows('创建模式');
  expect(await page.getByLabel('容器名称').inputValue()).toBe('sandbox');
});
