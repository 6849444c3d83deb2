/*
 * Drives one running application through its menu, tabs, settings and footer, and checks what the
 * window then shows. The app is opened once before the tests and closed after them, so tabs and
 * settings left by one test are there when the next begins. Steps are tied together by waiting for
 * a toast, an address or an element, because a click returns before the page has finished
 * reacting.
 */
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';

let app: App;
let page: Page;

const tab = (name: string) => page.getByRole('tab', { name });
const tabs = () => page.getByRole('tab').allTextContents();
/**
 * Several messages with the same text may be on screen at once; taking the last avoids an
 * ambiguous locator, which Playwright rejects.
 */
const toast = (text: string) => page.locator('.el-message', { hasText: text }).last().waitFor();
/** The address of the page, once it is the expected one. */
const arrives = (path: string) => page.waitForURL((url) => url.hash === `#${path}`);

beforeAll(async () => {
  app = await openApp();
  page = app.page;
});
afterAll(() => app.close());

test('the menu and the shortcuts change the active tab; five tabs are the most', async () => {
  await app.visit('/nowhere?node=1');
  await toast('页面 "/nowhere" 不存在，已返回概览');
  await arrives('/dashboard/overview');

  await app.button('新建标签').click();
  await app.button('网站管理').click();
  await app.button('站点列表').click();
  await arrives('/website/site');
  expect(await app.button('站点列表').getAttribute('aria-current')).toBe('page');
  // The new tab began as a second overview and the menu then changed it in place, so there are two
  // tabs and not three.
  expect(await tabs()).toEqual(['数据概览', '站点管理']);

  await app.button('系统日志').click();
  await arrives('/logs/system');
  expect(await tabs()).toEqual(['数据概览', '操作日志']);
  expect(await page.locator('nav [aria-current]').allTextContents()).toEqual(['系统日志']);

  // Two tabs and three more make the five allowed. The settings page would need a sixth, so the
  // click is answered by a message.
  for (let more = 0; more < 3; more++) await app.button('新建标签').click();
  expect(await app.button('新建标签').isDisabled()).toBe(true);
  await app.button('设置').click();
  await toast('最多同时打开 5 个标签页，请先关闭部分标签');

  // Closing the log tab makes room for the settings. The second click on the settings, made from
  // an overview tab, must go back to the tab already open: the list below holds one.
  await tab('操作日志').getByRole('button').click();
  await app.button('设置').click();
  await arrives('/system/settings');
  await tab('数据概览').first().click();
  await app.button('设置').click();
  await arrives('/system/settings');
  expect(await tabs()).toEqual(['数据概览', '数据概览', '数据概览', '数据概览', '设置']);
});

test('the background follows the settings page, and the window remembers both across starts', async () => {
  await app.visit('/system/settings');
  // Brings back the stars, which tests do without.
  await page.reload();
  const sky = page.locator('.sky');
  // Compares two captures of the canvas taken 300 ms apart; a still picture gives the same data
  // URL twice.
  const moves = () =>
    sky.locator('canvas').evaluate(async (canvas: HTMLCanvasElement) => {
      const before = canvas.toDataURL();
      await new Promise((resolve) => setTimeout(resolve, 300));
      return canvas.toDataURL() !== before;
    });

  await expect.poll(moves).toBe(true);
  await page.evaluate(() => api.windowMinimize());
  await expect.poll(moves).toBe(false);
  await page.reload();
  await expect.poll(moves).toBe(true);
  await page.getByText('静态', { exact: true }).click();
  expect(await moves()).toBe(false);

  await page.getByText('自定义', { exact: true }).click();
  await page.getByText('支持 JPG / PNG / WebP，最大 20MB').waitFor();
  // One answer for each of the three clicks on the picker, used in order: the TypeScript file
  // brings the message about formats, and the PNG is saved.
  app.answerDialogs(
    '',
    join(import.meta.dirname, 'app.ts'),
    join(import.meta.dirname, '../resources/icon.png'),
  );
  await app.button('选择图片').click();
  await app.button('选择图片').click();
  await toast('仅支持 JPG / PNG / WebP 格式的图片');
  await app.button('选择图片').click();
  await toast('背景图片已保存');
  await sky.locator('img').waitFor();

  // Folds the group, so the reload has two things to bring back: the picture and the folded state.
  await app.button('快捷入口').click();
  await page.reload();
  await sky.locator('img').waitFor();
  expect(await app.button('快捷入口').getAttribute('aria-expanded')).toBe('false');
  await page.getByText('动态', { exact: true }).click();
  expect(await sky.locator('img').count()).toBe(0);
});

test('the footer tells about updates, and what is missing to look for them', async () => {
  await app.button('文档').click();
  await toast('documentationUrl');
  await app.button('检查更新').click();
  await page.getByText('获取最新版本失败：尚未设置 versionServiceOrigin').waitFor();
  // Following the button must also close the dialog, or it would stay over the node list.
  await app.button('节点列表').last().click();
  await arrives('/node/list');
  await page.getByRole('dialog').waitFor({ state: 'hidden' });
});

test('the about page lists the packages of the pages and of the main process', async () => {
  await app.button('关于我们').click();
  await app.button('开源致谢').click();
  const search = page.getByPlaceholder('搜索组件名或协议');
  // The exact cell name keeps a longer package name containing "electron" from being taken for it.
  for (const name of ['vue-router', 'ssh2', 'electron']) {
    await search.fill(name);
    await page.getByRole('cell', { name, exact: true }).waitFor();
  }
  await search.fill('no such package');
  await page.getByText('没有匹配的组件').waitFor();
});
