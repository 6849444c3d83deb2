/*
 * Tests the projects page against a local Pages peer: listing, deploying a folder, deployment
 * history and previews. One application and one peer serve all tests; the peer is reset before
 * each, while the two credentials stay in the application. Each test therefore fills the account
 * first and then opens the page. Replies that arrive too late are staged by holding a request,
 * waiting until it has reached the peer, moving the page on and only then releasing it.
 */
import { once } from 'node:events';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { PAGES_CREDENTIAL, startPages, type PagesService } from './peers/edgeone-pages/service';
import { plant } from './trees';

const PICKER = '请选择 EdgeOne Makers 凭证';

let pages: PagesService;
let app: App;
let page: Page;

beforeAll(async () => {
  pages = await startPages();
  // Node adds the authority in this file to those it accepts, so requests to the peer pass
  // certificate checks.
  app = await openApp({ settings: pages.settings, env: { NODE_EXTRA_CA_CERTS: pages.caFile } });
  page = app.page;
  // Differs from the working credential in name and token, so choosing it must end in a refusal.
  const expired = { ...PAGES_CREDENTIAL, name: '过期账号', config: { region: 'global', apiToken: 'old' } };
  for (const credential of [PAGES_CREDENTIAL, expired])
    await page.evaluate((given) => api.credentialCreate(given), credential);
});
beforeEach(() => pages.reset());
afterAll(() => Promise.all([app.close(), pages.stop()]));

async function openProjects() {
  await app.visit('/cloud/eo-pages');
  await app.shows('请先选择一个 EdgeOne Pages 凭证');
  await app.choose(PICKER, PAGES_CREDENTIAL.name);
}

const card = (name: string) => page.getByRole('article', { name, exact: true });
const names = () => page.locator('article b').allInnerTexts();

test('projects are paged and searched, and none stays under another credential', async () => {
  // Ten projects fill the first page, so the eleventh is alone on the second.
  for (let number = 1; number <= 11; number++) pages.account.add(`site${number}`);
  await openProjects();
  await page.locator('.el-pager').getByText('2').click();
  await expect.poll(names).toEqual(['site11']);

  const keyword = page.getByPlaceholder('输入项目名称搜索...');
  await keyword.fill('site1');
  await keyword.press('Enter');
  // The search matches parts of names: site1 is contained in site10 and site11, but not in site2.
  // Three results need no pager.
  await expect.poll(names).toEqual(['site1', 'site10', 'site11']);
  expect(await page.locator('.el-pager').count()).toBe(0);

  const late = pages.faults.hold('/api/DescribePagesProjects');
  await app.button('刷新').click();
  await late.reached;
  expect(await keyword.inputValue()).toBe('');
  // Requests from here on are answered normally, while the one already held keeps waiting for its
  // release.
  pages.faults.clear();
  await app.choose(PICKER, '过期账号');
  await page.locator('.failed', { hasText: 'API Token 无效' }).waitFor();
  await late.release();
  await app.settled();
  // The released reply lists projects of the first credential, and must not fill the page that now
  // belongs to the refused one.
  expect(await names()).toEqual([]);
});

test('a folder is deployed to the project of the pressed card, after a question', async () => {
  const [other, blog] = [pages.account.add('other'), pages.account.add('blog')];
  pages.account.add('repository', { Provider: 'Github' });
  const folder = plant(join(app.profile, 'dist'), { 'index.html': '首页', '文章/一.html': '正文' });
  // The two dots are part of an ordinary folder name here, yet the check on the path refuses it.
  const refused = plant(join(app.profile, 'old..dist'), { 'index.html': '旧' });
  await openProjects();
  // Waiting for another button of the card first makes sure that the count of zero below is not
  // taken before the card is drawn.
  await button(card('repository'), '历史').waitFor();
  expect(await button(card('repository'), '部署').count()).toBe(0);
  await button(card('blog'), '部署').click();
  const dialog = app.dialog('部署项目 - blog');
  const path = dialog.getByPlaceholder('请选择构建产物目录或 ZIP 包');
  // Both outcomes of the question close it, and waiting for that keeps it from covering the next
  // press.
  async function answer(choice: string) {
    await button(dialog, '开始部署').click();
    await button(app.dialog('部署确认'), choice).click();
    await app.dialog('部署确认').waitFor({ state: 'hidden' });
  }
  expect(await button(dialog, '开始部署').isDisabled()).toBe(true);

  await app.drop(refused);
  await answer('开始部署');
  await app.shows('localPath 不能包含路径遍历字符');
  // A refusal leaves the path in its field, so it can be corrected.
  expect(await path.inputValue()).toBe(refused);

  // The answer has to be in place before the button opens the folder dialog.
  app.answerDialogs(folder);
  await app.button('浏览...').click();
  await expect.poll(() => path.inputValue()).toBe(folder);
  await answer('取消');
  // Declining the question must not have started a task, nor may the refused folder have left one.
  expect(await page.evaluate(() => api.taskList())).toEqual([]);
  await answer('开始部署');
  await app.dialog('任务进度').getByText('任务执行完成').waitFor();
  await app.closeMonitor();
  expect(pages.objects.get('upload/blog/文章/一.html')?.toString()).toBe('正文');
  expect([other.deployments.length, blog.deployments.length]).toEqual([0, 1]);

  await button(card('other'), '部署').click();
  // The dialog is opened for another project, and must not offer the folder that was deployed to
  // blog.
  expect(await page.getByPlaceholder('请选择构建产物目录或 ZIP 包').inputValue()).toBe('');
  await app.button('取消').click();
  await app.dialog('部署项目').waitFor({ state: 'hidden' });
});

test('the history is that of its own project, and a preview opens with its token', async () => {
  const site = createServer((_request, response) => response.end());
  await once(site.listen(0, '127.0.0.1'), 'listening');
  // Registered at once, so the server also goes when an expectation below fails.
  onTestFinished(() => void site.close().closeAllConnections());
  const host = `127.0.0.1:${(site.address() as AddressInfo).port}`;
  const { add, addDeployment } = pages.account;
  addDeployment(add('other'));
  const blog = add('blog');
  // These are the edges of the build time column: null becomes a dash, 0 and 999 stay in
  // milliseconds, and the 1234 added next becomes 1.2s. The page lists the newest first, hence the
  // reversed order below.
  for (const BuildCost of [null, 0, 999]) addDeployment(blog, { BuildCost, Env: 'Preview', PreviewUrl: '' });
  addDeployment(blog, { BuildCost: 1234, PreviewUrl: `http://${host}/` });
  await openProjects();

  const late = pages.faults.hold('/api/DescribePagesDeployments');
  await button(card('other'), '历史').click();
  await late.reached;
  await page.keyboard.press('Escape');
  pages.faults.clear();
  await button(card('blog'), '历史').click();
  await app.shows('1.2s');
  // The history of other arrives while that of blog is open; its single row must not replace the
  // four.
  await late.release();
  await app.settled();
  const column = (place: number) => page.locator(`.el-table__row td:nth-child(${place})`).allInnerTexts();
  expect(await column(2)).toEqual(['生产环境', '预览环境', '预览环境', '预览环境']);
  expect(await column(4)).toEqual(['1.2s', '999ms', '0ms', '-']);

  // Listening starts before the press, so the request cannot come too early to be noticed.
  const visited = once(site, 'request');
  await app.button('预览').click();
  const [{ url }] = await visited;
  expect(url).toBe(`/?eo_token=token-for-${host}/&eo_time=1800000000`);
});
