/*
 * Drives one running application with keys and the mouse, and checks where the focus goes, which
 * dialogs close and what typed text is kept. The tests share the window and the fleet node that
 * `beforeAll` starts, so they run in order and each puts its dialogs away for the next. Most wait
 * for a visible effect; where nothing should happen, `stays` lets the application come to rest
 * first. The last test closes the window, so no test that needs the page can follow it.
 */
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button, closeWindow } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let node: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  node = await fleet.startNode(1);
  // The file that several tests open in the editor. It has to lie under the node's root before the
  // page lists `/etc`.
  mkdirSync(join(node.root, 'etc'), { recursive: true });
  writeFileSync(join(node.root, 'etc/hosts'), '127.0.0.1 localhost\n');
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * Goes to whatever has the focus. `press` of a locator differs: it focuses its own element first.
 */
const press = (key: string) => page.keyboard.press(key);
/** The last key has begun to close no dialog. */
async function stays() {
  await app.settled();
  // Vue keeps a `-leave-active` class on an element while it fades out, so zero means that nothing
  // is closing. Counting before the application has settled could miss a fade that is yet to
  // begin.
  expect(await page.locator('.dialog-fade-leave-active, .el-drawer-fade-leave-active').count()).toBe(0);
}
/** What the next key goes to. */
const expectFocus = (name: string) =>
  expect
    .poll(() =>
      page.evaluate(() => {
        const element = document.activeElement!;
        // The first of the three that is not null names the element: a field without a label goes
        // by its placeholder, a plain button by its text. The check polls, as focus may move only
        // after a dialog has opened.
        return (
          element.getAttribute('aria-label') ?? element.getAttribute('placeholder') ?? element.textContent
        );
      }),
    )
    .toContain(name);

test("the mouse's back button leaves no page", async () => {
  // Before any other test, whose visits leave a way back.
  await app.button('关于我们').click();
  await page.waitForURL(/about$/);
  await app.button('设置').click();
  // Both addresses are waited for, so that the history really holds a page to go back to.
  await page.waitForURL(/settings$/);
  // Playwright's own mouse knows only the left, middle and right buttons, so the back button goes
  // through the DevTools protocol.
  const devtools = await page.context().newCDPSession(page);
  for (const type of ['mousePressed', 'mouseReleased'] as const)
    await devtools.send('Input.dispatchMouseEvent', { type, button: 'back', x: 600, y: 400, clickCount: 1 });
  await stays();
  expect(page.url()).toMatch(/settings$/);
});

test('Escape and Enter throw no edited file away', async () => {
  await app.visit('/system/file?nodeId=1&path=/etc');
  await button(page.getByRole('row', { name: 'hosts' }), '编辑').click();
  const editor = page.getByLabel('文件内容');
  await editor.press('x');
  await app.shows('有未保存的修改');
  await press('Escape');
  // Escape has asked about the unsaved text, and the focus is on the answer that keeps it. The
  // Enter that follows therefore closes the question alone.
  await expectFocus('取消');
  await press('Enter');
  await app.dialog('提示').waitFor({ state: 'hidden' });
  expect(await editor.inputValue()).toContain('x');
  await press('Escape');
  // Nothing was saved, so the file on the node is the same for the tests after this one.
  await button(app.dialog('提示'), '确定').click();
  await editor.waitFor({ state: 'hidden' });
});

test('a form gives the keyboard to the monitor of its task, and after a refusal keeps it', async () => {
  await app.visit('/system/file?nodeId=1&path=/etc');
  await app.button('远程下载').focus();
  await press('Enter');
  await expectFocus('https://example.com/file.zip');
  node.faults.set('/file/download-remote', { refuse: '地址无效' });
  await page.keyboard.type('http://127.0.0.1:9/a.iso');
  await press('Enter');
  await app.shows('地址无效');
  await expectFocus('https://example.com/file.zip');

  node.faults.clear();
  // The fault has to be cleared first, or the refusal would still answer. The long task is meant
  // to be running still when its monitor is looked at.
  node.answer('POST /file/download-remote', () =>
    good({ taskId: node.tasks.start('download-external', { milliseconds: 60_000 }) }),
  );
  await app.button('开始下载').click();
  await app.dialog('任务进度').getByText('进行中').waitFor();
  await expectFocus('任务进度');
  await press('Enter');
  await page.getByPlaceholder('https://example.com/file.zip').waitFor({ state: 'hidden' });
  await press('Escape');
  await app.shows('任务仍在继续执行，你可以在任务队列中随时查看进度');
  await app.dialog('任务进度').waitFor({ state: 'hidden' });
  // The form and the monitor are both gone by now, so the focus returns to the button that began
  // it all.
  await expectFocus('远程下载');
});

test('Escape first drops what an input method proposes', async () => {
  await app.visit('/tasks/queue');
  await app.button('创建').click();
  const command = page.getByLabel('执行命令');
  await command.focus();
  const devtools = await page.context().newCDPSession(page);
  // Leaves `ni` as an unfinished composition with the cursor behind both letters. The next Escape
  // belongs to the input method, and the form must ignore it.
  await devtools.send('Input.imeSetComposition', { text: 'ni', selectionStart: 2, selectionEnd: 2 });
  await press('Escape');
  await stays();
  // Commits the character, which ends the composition, so this time Escape reaches the form.
  await devtools.send('Input.insertText', { text: '你' });
  await press('Escape');
  await command.waitFor({ state: 'hidden' });
});

test('Escape in a select closes its list, then the form', async () => {
  await app.visit('/system/backup');
  await app.button('创建备份任务').first().click();
  const form = app.dialog('新增备份任务');
  await form.getByRole('combobox').first().click();
  await press('Escape');
  await stays();
  await press('Escape');
  await form.waitFor({ state: 'hidden' });
});

test('a double click leaves the question that its first click has asked', async () => {
  await app.visit('/node/list');
  const question = app.dialog('删除确认');
  await app.doubleClick(app.button('删除'), question);
  await stays();
  // Cancelled, as the later tests still need node 1.
  await button(question, '取消').click();
  await question.waitFor({ state: 'hidden' });
});

test('Enter leaves switches alone, and saves no route that is half filled in', async () => {
  const site = node.sites.add({ domains: '["a.test"]', rate_limit: '{"enabled":true}' });
  await app.visit(`/website/site/edit?nodeId=1&siteId=${site.id}`);
  const card = (name: string) => page.getByRole('group', { name });
  const editor = page.getByRole('dialog');

  await button(card('CC 防护'), '编辑').click();
  const toggle = editor.getByRole('switch', { name: '启用 CC 防护' });
  // The editor focuses a field as it opens. Waiting for that keeps it from taking the focus off
  // the switch between two keys.
  await expectFocus('选择方案');
  await toggle.press('Enter');
  await stays();
  expect(await toggle.getAttribute('aria-checked')).toBe('true');
  // Space is the key that flips a switch: `true` from the site's `rate_limit` becomes `false`,
  // whereas Enter has left it at `true`.
  await toggle.press('Space');
  await expect.poll(() => toggle.getAttribute('aria-checked')).toBe('false');
  await press('Escape');
  await editor.waitFor({ state: 'hidden' });

  await button(card('反向代理与路由'), '编辑').click();
  await app.button('+ 添加路由').click();
  await editor.getByLabel('匹配路径').press('Enter');
  await editor.getByText('多后端负载均衡').click();
  await button(editor, '+ 添加').click();
  await press('Escape');
  // The first Escape ends only what this button had opened; the editor stays until the second.
  await expectFocus('+ 添加');
  await stays();
  await press('Escape');
  await editor.waitFor({ state: 'hidden' });
  expect(node.calls.filter(({ method }) => method === 'PUT')).toEqual([]);
});

test('a double click removes one row, and opens the box of another', async () => {
  const site = node.sites.add({ domains: '["a.test","b.test","a-name-that-fills.the-line.test"]' });
  await app.visit(`/website/site/edit?nodeId=1&siteId=${site.id}`);
  const domains = page.getByRole('group', { name: '绑定域名' });
  const tags = domains.locator('.el-tag');
  // Once `a.test` is gone, `b.test` moves into its place, so the second click can hit its close
  // icon. It must survive.
  await tags.first().locator('.el-tag__close').dblclick();
  await app.settled();
  expect(await tags.allInnerTexts()).toEqual(['b.test', 'a-name-that-fills.the-line.test']);
  await button(domains, '+ 添加').dblclick();
  await app.settled();
  await expectFocus('example.com');

  await app.visit('/node/container-editor');
  const variables = page.getByRole('group', { name: '环境变量' });
  for (let row = 0; row < 3; row++) await button(variables, '+ 添加').click();
  await button(variables, '删除').first().dblclick();
  await app.settled();
  // Three rows less one: a second click that counted would leave a single row.
  expect(await button(variables, '删除').count()).toBe(2);
});

test("the window's own buttons work beside an open form, which keeps what was typed", async () => {
  await app.visit('/tasks/queue');
  await app.button('创建').click();
  await expectFocus('IP 或域名');
  await page.getByLabel('执行命令').fill('uptime');
  await app.button('最大化').click();
  // `fill` had put the focus into the command, and the click on the window's button has not taken
  // it away.
  await expectFocus('请输入要在远程主机执行的命令');
  // The tabs, and the shade.
  await page.mouse.click(300, 20);
  await page.mouse.click(5, 300);
  await app.settled();
  expect(await page.getByLabel('执行命令').inputValue()).toBe('uptime');
  await press('Escape');
  await page.getByLabel('执行命令').waitFor({ state: 'hidden' });
});

test('the assistant opens with the cursor in its field', async () => {
  await page.evaluate(() =>
    api.credentialCreate({
      name: '模型',
      type: 'ai-openai',
      config: { baseUrl: 'http://127.0.0.1:9/v1', apiKey: 'x', model: 'm', multimodal: true },
    }),
  );
  await app.visit('/about');
  await app.button('AI 助手').focus();
  await press('Enter');
  await expectFocus('输入消息');
});

test('the window asks before it closes over an edited file', async () => {
  await app.visit('/system/file?nodeId=1&path=/etc');
  await button(page.getByRole('row', { name: 'hosts' }), '编辑').click();
  const editor = page.getByLabel('文件内容');
  await editor.press('x');
  // Answers are used in this order: the first keeps the tab and its text, the second lets the
  // window close.
  app.answerDialogs('取消', '确定');
  await button(page.locator('.tab-bar'), '关闭').click();
  await app.settled();
  expect(await editor.inputValue()).toContain('x');
  await closeWindow(page);
  expect(await app.exited).toBe(0);
});
