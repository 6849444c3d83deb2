/*
 * Checks what the pages say while the application has no nodes or credentials, and that their
 * buttons lead to the right form. All tests share one application that starts empty. The order
 * matters, because the second test registers a node and the first needs there to be none.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { openTerminalWindow } from './terminal-window';

let app: App;
beforeAll(async () => void (app = await openApp()));
afterAll(() => app.close());

const main = () => app.page.locator('main');

test.each([
  { path: '/dashboard/overview', told: '暂无节点数据', type: '通用被控' },
  { path: '/dashboard/resource', told: '还没有节点', type: '通用被控' },
  { path: '/node/container', told: '还没有节点', type: '通用被控' },
  { path: '/virt/instances', told: '还没有节点', type: '虚拟化节点' },
])('without a node, $path says so and leads to adding one', async ({ path, told, type }) => {
  await app.visit(path);
  await main().getByText(told, { exact: true }).waitFor();
  await button(main(), '添加节点').click();
  const form = app.dialog('添加节点');
  await form.getByText(type, { exact: true }).waitFor();
  await button(form, '取消').click();

  await button(main(), '添加节点').first().click();
  // On /virt/instances the form has just been open for 虚拟化节点; this opening must show the general
  // type, not the one from before.
  await form.getByText('通用被控', { exact: true }).waitFor();
  await button(form, '取消').click();
});

test('the picker leads there, too; where only other types are registered, the page names its own', async () => {
  await app.visit('/node/image');
  await main().locator('.el-select', { hasText: '暂无节点' }).click();
  await button(app.page.locator('.el-popper'), '添加节点').click();
  const form = app.dialog('添加节点');
  await form.getByLabel('节点ID').fill('1');
  await form.getByLabel('被控地址').fill('10.0.0.1');
  // No type is chosen, so the node gets the general one. The virtualisation page therefore still
  // has none of its own, while the image page can use it.
  await button(form, '添加').click();
  await form.waitFor({ state: 'hidden' });

  await app.visit('/virt/overview');
  await app.shows('还没有“虚拟化节点”类型的节点');
  await app.visit('/node/image');
  await main().locator('.el-select', { hasText: '节点 1' }).waitFor();
  // The picker already shows the node at this point, so the count is not taken from a page still
  // loading.
  expect(await button(main(), '添加节点').count()).toBe(0);
});

test('without a credential, a page leads to adding one of its type', async () => {
  await app.visit('/cloud/webdav');
  await app.shows('还没有可用的“WebDAV”凭证');
  await button(main(), '添加凭证').click();
  const form = app.dialog('添加凭证');
  await form.getByText('WebDAV', { exact: true }).waitFor();
  await button(form, '取消').click();

  await button(main(), '添加凭证').first().click();
  // Opened this way the form has no type yet, although WebDAV was preset a moment ago.
  await form.getByText('请选择凭证类型').waitFor();
});

test('the SSH terminal says what is missing, and stays a terminal', async () => {
  const { page, panel } = await openTerminalWindow(app);
  await panel.locator('.el-select').click();
  const hint = page.locator('.el-popper', { hasText: '还没有可用的“通用SSH”或“仅SSH终端”凭证' });
  await hint.waitFor();
  // Here the hint is text alone, with no button that would lead out of the terminal window.
  expect(await hint.getByRole('button').count()).toBe(0);
});
