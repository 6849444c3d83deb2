/*
 * Drives the built-in browser window against a local HTTP server that plays the web. The app's
 * main page opens addresses, which appear as tabs in one browser window: `browser` reaches its
 * tabs and buttons, `webView` the page inside a tab. The tests share the app and its tab strip and
 * build on one another in order. The control panel's tab, opened before the first test, stays to
 * the end, while the first tests close the other tabs they open.
 */
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import type { AddressInfo } from 'node:net';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { controlsOf } from './controls';
import { movesWindow } from './drag-regions';

const html = (title: string, body = '') =>
  `<!doctype html><meta charset="utf-8"><title>${title}</title><body>${body}`;
/**
 * Pages answered by path. `/pushy` tries two downloads, a pop-up and a file with no click at all,
 * and also holds a link for a real click. `/form` objects to being left.
 */
const pages: Record<string, string> = {
  '/panel': html(
    '控制面板',
    `<a href="/next">next</a> <a href="/popup" target="_blank">popup</a>
     <a href="ftp://127.0.0.1/">ftp</a> <a href="/done.txt">done</a> <a href="/endless.iso">endless</a>`,
  ),
  '/pushy': html(
    '自作主张',
    `<a href="/pressed.txt" target="_blank">file</a>
     <script>
       for (const name of ['one', 'two']) {
         const link = Object.assign(document.createElement('a'), { href: name + '.txt', download: '' });
         link.click();
       }
       open('/popup');
       open('/unasked.txt');
     </script>`,
  ),
  '/form': html(
    '填写中',
    '<input aria-label="text"> <a href="/next">next</a><script>onbeforeunload = (event) => event.preventDefault()</script>',
  ),
  '/next': html('下一页'),
  '/popup': html('弹出页'),
};

/**
 * Kept so that a test can see the connection end when its download is cancelled.
 */
let endless: ServerResponse | undefined;
const server = createServer((request, response) => {
  const page = pages[request.url!];
  if (page) response.setHeader('Content-Type', 'text/html').end(page);
  else if (request.url!.endsWith('.txt')) {
    // Other text files are named after their path, so `/opened.txt` is saved as opened.txt. The
    // name is percent-encoded because a header cannot carry Chinese characters as they stand.
    const name = request.url === '/done.txt' ? '报告.txt' : request.url!.slice(1);
    response
      .setHeader('Content-Disposition', `attachment; filename*=UTF-8''${encodeURIComponent(name)}`)
      .end('all of it');
  } else if (request.url === '/endless.iso') {
    endless = response;
    // Promises 4,000,000 bytes and sends 1,000,000 without ending, so the download stands still at
    // 25%: 977 KB of 3.81 MB.
    response.setHeader('Content-Type', 'application/octet-stream').setHeader('Content-Length', 4_000_000);
    response.write(Buffer.alloc(1_000_000));
  } else response.setHeader('Content-Type', 'text/html').end(html(request.url!));
});
let origin: string;
let app: App;
let browser: Page;

const open = (path: string) => app.page.evaluate((url) => void window.open(url), origin + path);
/**
 * Matches the end of the address, as the port differs from run to run.
 */
const webView = (path: string) => app.window(new RegExp(`${path}$`));
const tab = (name: string) => browser.getByRole('tab', { name });
const button = (name: string) => controlsOf(browser).button(name);

beforeAll(async () => {
  // Port 0 lets the system pick a free one, so the origin is known only once the server listens.
  await once(server.listen(0, '127.0.0.1'), 'listening');
  origin = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  app = await openApp();
  await open('/panel');
  browser = await app.window(/#\/browser$/);
});
afterAll(async () => {
  // Connections that are still open would keep the server from closing.
  server.closeAllConnections();
  server.close();
  await app.close();
});

test('goes back and forward in a tab, and opens pop-ups as tabs', async () => {
  await tab('控制面板').waitFor();
  const panel = await webView('/panel');
  // The first page of a tab has nothing to go back to.
  expect(await button('后退').isDisabled()).toBe(true);
  await panel.click('text=next');
  await tab('下一页').waitFor();
  // Going back also returns this tab to `/panel`, where the later tests look for it.
  await button('后退').click();
  await tab('控制面板').waitFor();
  await expect.poll(() => button('前进').isEnabled()).toBe(true);

  await panel.click('text=popup');
  await tab('弹出页').waitFor();
  expect(await tab('弹出页').getAttribute('aria-selected')).toBe('true');
  await tab('弹出页').getByRole('button', { name: '关闭标签' }).click();
  expect(await browser.getByRole('tab').count()).toBe(1);
});

test('a page with unsaved changes is left when the operator agrees', async () => {
  await open('/form');
  const form = await webView('/form');
  // Else Playwright itself agrees.
  form.on('dialog', () => {});
  const text = form.getByLabel('text');
  // Chromium asks about leaving only on a page that the user has touched, hence real clicks and
  // key presses rather than a value set by script.
  await text.click();
  await text.pressSequentially('draft');

  // One answer for each of the three attempts to leave, in order: the first refresh is declined,
  // the second refresh and the link are agreed to.
  app.answerDialogs('留在此页', '离开', '离开');
  // Awaited from before the click, or the event could pass unheard.
  const question = form.waitForEvent('dialog');
  await button('刷新').click();
  await question;
  expect(await text.inputValue()).toBe('draft');
  await button('刷新').click();
  await expect.poll(() => text.inputValue()).toBe('');
  // The refresh has emptied the field and begun a new page, which must be touched again before it
  // can object.
  await text.pressSequentially('draft');
  // The click must not wait for the navigation, which is held up by the question.
  await form.click('text=next', { noWaitAfter: true });
  await tab('下一页').waitFor();
  await tab('下一页').getByRole('button', { name: '关闭标签' }).click();
});

test('refuses what is not on the web, and says so in the log', async () => {
  const panel = await webView('/panel');
  await panel.click('text=ftp');
  await app.page.evaluate(() => void window.open('mailto:somebody@example.org'));
  // An array has to match in length too, so these two must be the log's only warnings up to here.
  await expect
    .poll(() => app.log().filter(({ type }) => type === 'warning'))
    .toMatchObject([
      { title: '内置浏览器', content: 'webview 导航已拦截非白名单协议 URL: ftp://127.0.0.1/' },
      { title: '外链', content: '已拦截非白名单协议 mailto: URL: mailto:somebody@example.org' },
    ]);
  expect(panel.url()).toBe(`${origin}/panel`);
});

test('saves downloads to the downloads folder and lists them', async () => {
  const panel = await webView('/panel');
  await panel.click('text=done');
  await panel.click('text=endless');
  await button('下载').click();
  const rows = browser.getByRole('listitem');
  // The body, "all of it", is 9 bytes long.
  await rows.filter({ hasText: '报告.txt' }).getByText('9 B · 已完成').waitFor();
  await rows.getByText('977 KB / 3.81 MB（25%）').waitFor();
  expect(readFileSync(`${app.profile}/downloads/报告.txt`, 'utf8')).toBe('all of it');

  // Listens before the cancelling click. The close shows that the transfer itself stops, not just
  // its row in the list.
  const closed = once(endless!, 'close');
  await button('取消下载').click();
  await closed;
  await rows.getByText('已取消').waitFor();
  // The partial file of the cancelled download is gone as well.
  expect(readdirSync(`${app.profile}/downloads`)).toEqual(['报告.txt']);
  await button('清空记录').click();
  await browser.getByText('暂无下载').waitFor();
});

test('a page saves nothing by itself; what the operator opens or presses is saved', async () => {
  const saved = () => readdirSync(`${app.profile}/downloads`).toSorted();
  // The folder already holds the earlier test's download, so results are compared with this state.
  const before = saved();
  await open('/opened.txt');
  await open('/pushy');
  await tab('弹出页').waitFor();
  // Waits until the log has more than one download entry. Looking into the folder sooner would
  // prove little about what the page tried to save.
  await expect.poll(() => app.log().filter(({ title }) => title === '浏览器下载').length).toBeGreaterThan(1);
  // The pop-up's tab may have come to the front, and the click below goes to whatever page is
  // active.
  await tab('自作主张').click();
  // The link's box is measured within its own page, so the view's place in the window is added.
  // With a view at (0, 80) and a link at (8, 10) of 30 by 18, the click lands at (23, 99).
  const { x, y } = (await browser.locator('.page-view.active').boundingBox())!;
  const link = (await (await webView('/pushy')).getByText('file').boundingBox())!;
  await browser.mouse.click(x + link.x + link.width / 2, y + link.y + link.height / 2);
  // Equality also rules out one.txt, two.txt and unasked.txt, which the page asked for by itself.
  await expect.poll(saved).toEqual([...before, 'opened.txt', 'pressed.txt'].toSorted());
  // Closes the second tab until there is none, which leaves the control panel's alone for the next
  // test to count from.
  while (await browser.getByRole('tab').nth(1).isVisible())
    await browser.getByRole('tab').nth(1).getByRole('button', { name: '关闭标签' }).click();
});

test('shows twelve tabs at most, and scrolls to the one that was asked for', async () => {
  // With the control panel already open, eleven of these fit and the twelfth meets the limit.
  for (let number = 1; number <= 12; number++) await open(`/${number}`);
  await browser.getByText('最多同时打开 12 个标签页').waitFor();
  expect(await browser.getByRole('tab').count()).toBe(12);
  await button('向左滚动').waitFor();

  await button('最小化').click();
  // This address has a tab already, which is selected although the strip is full. It is the
  // leftmost, so once it is in view there is nothing further to scroll to on the left.
  await open('/panel');
  await expect.poll(() => tab('控制面板').getAttribute('aria-selected')).toBe('true');
  await expect.poll(() => button('向左滚动').isDisabled()).toBe(true);
});

test('tabs that are scrolled out of sight leave the handle free to move the window', async () => {
  // Builds on the full strip of the test before: showing the last tab pushes the first ones out of
  // sight.
  await browser.getByRole('tab').last().scrollIntoViewIfNeeded();
  const middleOf = async (locator: Locator) => {
    const { x, y, width, height } = (await locator.boundingBox())!;
    return { x: x + width / 2, y: y + height / 2 };
  };
  expect(await movesWindow(browser, await middleOf(browser.getByText('拖拽区')))).toBe(true);
  expect(await movesWindow(browser, await middleOf(browser.getByRole('tablist')))).toBe(false);
});
