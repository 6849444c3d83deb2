/*
 * Drives one running trial console through its pages and its extra windows. The tests share `app`
 * and `errors`, so they run in order and each starts from the page the one before left open.
 * Listeners on the browser context fill `errors`, and the hook after each test empties it and
 * fails that test if anything was in it.
 */
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { consoleWindowOf } from './console-window';
import { button } from './controls';
import { EVERY_PAGE, see } from './every-page';
import { heavyCodeInWindow } from './heavy-code';
import { openTerminalWindow } from './terminal-window';
import { openTrialConsole, type TrialConsole } from './trial-console';

let app: TrialConsole;
/** Of all windows. */
const errors: string[] = [];

/**
 * The path must equal an EVERY_PAGE entry exactly: `find` gives undefined for any other, and the
 * `!` only quiets the compiler.
 */
const open = (path: string) =>
  see(
    app.page,
    EVERY_PAGE.find(([known]) => known === path)!,
  );

// The trial console starts twice, and makes the keys of a whole fleet in between.
beforeAll(async () => {
  app = await openTrialConsole();
  const windows = app.page.context();
  windows.on('console', (message) => message.type() === 'error' && errors.push(message.text()));
  windows.on('weberror', (thrown) => errors.push(thrown.error().message));
}, 180_000);
// `splice(0)` returns the texts and empties the list in one step, so one test's errors don't fail
// the next.
afterEach(() => expect(errors.splice(0)).toEqual([]));
afterAll(() => app.close());

// Has to stay first, since pages opened by later tests may load such code into the same window.
test('the first page stands without charts, terminal, Markdown or the catalogue', async () => {
  expect(await heavyCodeInWindow(app.page)).toEqual([]);
});

test('no page is missing from the walk', async () => {
  const paths = await app.page.evaluate<string[]>(
    `document.querySelector('#app').__vue_app__.config.globalProperties.$router.getRoutes()
      .filter(({ name, meta }) => name && !meta.layout).map(({ path }) => path)`,
  );
  expect(EVERY_PAGE.map(([path]) => path).toSorted()).toEqual(paths.toSorted());
});

test.for(EVERY_PAGE)('%s shows its own content, and no failure', async (place) => {
  await see(app.page, place);
  await app.settled();
  // `allTextContents` doesn't wait, so without `settled` before it a late failure would be missed.
  expect(await app.page.locator('.el-message--error, .el-empty.failed').allTextContents()).toEqual([]);
});

test('without install scripts a node gets no certificate, but the name of the missing setting', async () => {
  await open('/node/list');
  await button(app.page.getByRole('row', { name: '试用监控节点' }), '安装').click();
  const drawer = app.dialog('节点管理 - 试用监控节点');
  await drawer.getByText('installScriptOrigin').waitFor();
  expect(await button(drawer, '生成证书').isDisabled()).toBe(true);
  await app.page.keyboard.press('Escape');
});

test('the built-in browser shows a panel', async () => {
  await open('/cloud/panels');
  await button(app.page.getByRole('article', { name: '内网测试机' }), '打开面板').click();
  await app.shows('自动登录成功');
  const browser = await app.window(/#\/browser$/);
  await browser.getByRole('tab', { name: '1Panel' }).waitFor();
});

test('the SSH terminal shows a shell, and first whose it is', async () => {
  const terminal = await openTerminalWindow(app);
  await terminal.request('试用服务器');
  await terminal.showsLine(/^试用服务器：这是本机用户 \S+ 的 shell/);
  await terminal.prepareShell();
  await terminal.run('echo $((6 * 7))');
  // The typed command contains no 42, so a line with just 42 proves that the shell worked out 6 *
  // 7.
  await terminal.showsLine(/^42\s*$/);
});

test("the graphical console shows a machine's screen", async () => {
  await app.page.evaluate(() => api.spiceOpen({ nodeId: '904', instanceName: 'desktop' }));
  const { status, screen } = await consoleWindowOf(app);
  await expect.poll(status).toContain('已连接');
  await screen.waitFor();
});
