/*
 * Works the file page against two peer nodes whose files lie in real folders, so a result can be
 * checked both in the page and on the disk. A test plants a tree on the first node, opens the page
 * there, and acts through rows, dialogs and the clipboard region. Requests can be held, refused or
 * cut through the node's faults, which makes the order of late replies certain. The app and the
 * nodes are shared, while each test has a folder of its own.
 */
import { randomBytes } from 'node:crypto';
import { existsSync, mkdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';
import { freePort } from './peers/port';
import { plant, treeOf, type Tree } from './trees';

/**
 * The space, "&", "#", "%20" and "+" all mean something in a URL. A path that is not encoded, or
 * is decoded twice, would lead to another name.
 */
const SITE = '官网 a&b#1%20+';
const PICTURE = readFileSync('renderer/img/logo.png');

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;

beforeAll(async () => {
  // Chromium reads the names in a dropped folder by its locale.
  app = await openApp({ env: { LC_ALL: 'C.UTF-8' } });
  page = app.page;
  fleet = fleetOf(page);
  first = await fleet.startNode(1, { remark: '甲' });
  second = await fleet.startNode(2, { remark: '乙', type: '4' });
});
// A test that stops halfway may leave a refusal or a hold behind, which would spoil the next one.
afterEach(() => first.faults.clear());
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * join keeps a name with a leading slash below the root, so node paths such as "/站点" can be passed
 * as they are.
 */
const onFirst = (...names: string[]) => join(first.root, ...names);
const posts = (node: FleetPeer) => node.calls.filter(({ method }) => method === 'POST');

/**
 * Exact, so that "取消" does not also match "取消上传".
 */
const press = (within: Locator, name: string) => within.getByRole('button', { name, exact: true }).click();
const row = (name: string) => page.getByRole('row').filter({ has: app.button(name) });
const names = () => page.locator('.el-table .name').allInnerTexts();
const clipboard = () => page.getByRole('region', { name: '剪切板' });
const crumbs = () => page.getByRole('navigation', { name: '当前路径' });
/**
 * This is a click and not a state to reach: a second call on the same row takes the tick away.
 */
const tick = (within: Locator) => within.locator('.el-checkbox').first().click();

/** Opens the page as other pages do: on a folder of the first node. */
async function openFolder(path: string, tree: Tree = {}) {
  // Made apart from the planting, so there is a folder to open even when no tree is given.
  mkdirSync(onFirst(path), { recursive: true });
  plant(onFirst(path), tree);
  await app.visit(`/system/file?nodeId=1&path=${encodeURIComponent(path)}`);
  // For "/a/b/c/d/e/f/g" this waits for "g". A path ending in a slash would leave an empty last
  // piece and nothing to wait for.
  await crumbs().getByText(path.split('/').at(-1)!).waitFor();
}

async function answer(title: string, button: string) {
  await press(app.dialog(title), button);
  // A dialog on its way out could still catch the next click. Where a dialog is meant to stay
  // open, the tests press its button directly instead.
  await app.dialog(title).waitFor({ state: 'hidden' });
}

/** Waits for the first node's newest task, and closes its monitor. */
async function finishTask() {
  // A short task may be done before the monitor is first read, so either word will do. The node's
  // own record then decides when the task is over.
  await app
    .dialog('任务进度')
    .getByText(/进行中|已完成/)
    .first()
    .waitFor();
  await expect.poll(() => first.tasks.all().at(-1)?.status).toBe('completed');
  await app.closeMonitor();
}

test('a dropped site arrives whole, through its duplicates and a cancel', async () => {
  const local = join(app.profile, SITE);
  // The page at index 0 is an empty file and the last has 109 bytes. With the three files below,
  // that makes 113.
  const pages = Array.from({ length: 110 }, (_, index) => [`页面/第 ${index} 页.html`, randomBytes(index)]);
  plant(local, {
    ...Object.fromEntries(pages),
    '首页.html': '新',
    '配置.conf': '新',
    '1/2/3/4/5/6/7/8/9/深.txt': '深',
  });
  // Taken before the file that lies too deep is planted, so that one is not expected to arrive.
  // The old text stands for the duplicate that will be skipped.
  const expected = { ...treeOf(local), '配置.conf': Buffer.from('旧').toString('base64') };
  plant(local, { '1/2/3/4/5/6/7/8/9/10/太深.txt': '' });
  await openFolder('/站点', { [`${SITE}/首页.html`]: '旧', [`${SITE}/配置.conf`]: '旧' });
  // The node and the path are gone from the address once the page has taken them over.
  expect(page.url()).toMatch(/#\/system\/file$/);

  await app.button('上传').click();
  const drawer = app.dialog('文件上传');
  await app.drop(local);
  await app.shows('有 1 项层级过深或无法读取，未加入列表');
  await press(drawer, '开始上传 (113)');
  await app.shows('请先处理所有重名文件的覆盖选项');
  // Skipped before the choice for all the others, which must leave it alone: the comparison after
  // the upload expects the old text here.
  await press(drawer.getByRole('row', { name: '配置.conf' }), '跳过');
  await press(drawer, '全部覆盖');

  const firstFile = first.faults.hold('/file/upload');
  await press(drawer, '开始上传 (113)');
  await firstFile.reached;
  // Set while the first request is still held; set later, the second request could slip past
  // before the hold was in place.
  const secondFile = first.faults.hold('/file/upload');
  await firstFile.release();
  await secondFile.reached;
  // Escape must not close the drawer during an upload, as the cancel button is needed next.
  await page.keyboard.press('Escape');
  await press(drawer, '取消上传');
  await answer('取消上传', '确定取消');
  await app.shows('上传已取消，已完成 1 个');
  expect(await drawer.getByText('失败', { exact: true }).count()).toBe(1);
  // The held request is let go after the drawer has reported the cancel, so its reply comes to an
  // upload that has already ended.
  first.faults.clear();
  await secondFile.release();

  // Not exact, because the number in the label is not what matters here. The total afterwards is
  // 113 less the one skipped, so it includes the file finished before the cancel.
  await drawer.getByRole('button', { name: '开始上传' }).click();
  await app.shows('上传完成！成功 112 个文件');
  expect(treeOf(onFirst('站点', SITE))).toEqual(expected);

  await press(drawer, '清空列表');
  plant(app.profile, { '选择/图/标志.png': PICTURE });
  // Waiting starts before the click, since the chooser may open before the click returns.
  const chooser = page.waitForEvent('filechooser');
  await press(drawer, '选择文件夹');
  await (await chooser).setFiles(join(app.profile, '选择'));
  await page.locator('input[type=file][multiple]').setInputFiles(join(local, '首页.html'));
  await press(drawer, '开始上传 (2)');
  await app.shows('上传完成！成功 2 个文件');
  // A single file lands directly in the open folder, while a chosen folder keeps its own name
  // above its contents.
  expect(readFileSync(onFirst('站点/首页.html'), 'utf8')).toBe('新');
  expect(readFileSync(onFirst('站点/选择/图/标志.png'))).toEqual(PICTURE);
  await page.keyboard.press('Escape');
  await row('选择').waitFor();
});

test('a text keeps its line ends, and its edits when a save fails', async () => {
  const name = `${SITE}.conf`;
  await openFolder(`/${SITE}`, { [name]: '一\r\n二\r\n' });
  await press(row(name), '编辑');
  const editor = page.getByLabel('文件内容');
  await editor.waitFor();
  await page.keyboard.press('Tab');
  await page.keyboard.press('x');
  await app.shows('有未保存的修改');
  // A textarea hands out "\n" for each line end, so "\r\n" has to be put back when saving; the
  // file read below proves it, the added line included.
  expect(await editor.inputValue()).toBe('\tx一\n二\n');
  // Tab is taken for indenting, so Shift+Tab must remain a way out of the field by keyboard.
  await page.keyboard.press('Shift+Tab');
  expect(await editor.evaluate((field) => field === document.activeElement)).toBe(false);
  // Two deletions take away the "x" and the tab. Saving is disabled again because the text equals
  // what was loaded, even though keys were pressed.
  for (let undone = 0; undone < 2; undone++) await editor.press('Backspace');
  expect(await app.button('保存').isDisabled()).toBe(true);

  await editor.fill('一\n二\n三\n');
  // Three hundred letters without a break give the message no natural place to wrap, which tests
  // that it stays narrower than the window.
  const reason = `磁盘已满: /${'x'.repeat(300)}`;
  first.faults.set('/text', { refuse: reason });
  await app.button('保存').click();
  await app.shows(reason);
  const { width } = (await page.getByText(reason).boundingBox())!;
  expect(width).toBeLessThan(await page.evaluate(() => innerWidth));
  // The refused save must leave the text marked as changed, so closing still asks; answering no
  // keeps the edits for the second attempt.
  await page.keyboard.press('Escape');
  await app.shows('有未保存的修改，确定要关闭吗？');
  await answer('提示', '取消');
  first.faults.clear();
  await app.button('保存').click();
  await app.shows('文件保存成功');
  expect(readFileSync(onFirst(SITE, name), 'utf8')).toBe('一\r\n二\r\n三\r\n');
  // The focus has to return to the text after saving. Cancel then closes at once, as nothing is
  // unsaved.
  await page.locator('textarea:focus').waitFor();
  await answer(name, '取消');
});

test.each([3, 300])('Tab indents %d selected lines, and undo takes that back', async (count) => {
  const name = `${count}.html`;
  // Each repeat is three lines with an empty one in the middle, so 300 lines are 100 repeats.
  // Empty lines must not receive a tab.
  const given = '<b>\n\n &amp;\n'.repeat(count / 3);
  await openFolder('/缩进', { [name]: given });
  await app.button(name).click();
  const editor = page.getByLabel('文件内容');
  const type = async (keys: string) => {
    for (const key of keys.split(' ')) await editor.press(key);
  };
  await type('Control+a Tab Tab');
  expect(await editor.inputValue()).toBe('\t\t<b>\n\n\t\t &amp;\n'.repeat(count / 3));
  // Each Tab is one step to undo, however many lines it changed: two tabs become one, and the next
  // undo leaves none.
  await type('Control+z');
  expect(await editor.inputValue()).toBe('\t<b>\n\n\t &amp;\n'.repeat(count / 3));
  await type('Control+z');
  // From within the third line to the start of the next.
  await type('Control+Home ArrowDown ArrowDown ArrowRight Shift+End Shift+ArrowRight Tab');
  await app.button('保存').click();
  await app.shows('文件保存成功');
  // With a string, replace changes the first match, so the expected file has one added tab, on the
  // third line. The line after it, where the selection ends at column 0, stays as it was.
  expect(readFileSync(onFirst('缩进', name), 'utf8')).toBe(given.replace(' &amp;', '\t &amp;'));
  await answer(name, '取消');
});

test('the viewers ask before harm, and say what they cannot show', async () => {
  // Not valid UTF-8, as 0xd0 cannot continue the sequence that 0xd6 opens. Writing the decoded
  // text back would change the bytes, so saving has to ask first.
  const gbk = Buffer.from([0xd6, 0xd0, 0xce, 0xc4]);
  await openFolder('/查看', {
    'gbk.txt': gbk,
    'big.log': Buffer.alloc(6 * 1024 * 1024),
    [`${SITE}.PNG`]: PICTURE,
    'broken.png': 'x',
    'refused.webp': 'x',
  });
  await app.button('gbk.txt').click();
  await page.getByLabel('文件内容').press('x');
  await app.button('保存').click();
  await app.shows('文件含有无法识别的字符或混用的换行符，保存会改变它们。确定要保存吗？');
  await answer('提示', '取消');
  await press(app.dialog('gbk.txt'), '取消');
  await answer('提示', '确定');
  expect(readFileSync(onFirst('查看/gbk.txt'))).toEqual(gbk);

  await app.button('big.log').click();
  await app.shows('文件较大（6.0 MB），打开可能使窗口长时间无响应。确定要打开吗？');
  await answer('提示', '取消');
  // The question comes before the request: after a no, the node has not been asked for the file.
  expect(first.calls.filter(({ path }) => path.includes('big.log'))).toEqual([]);

  // The extension is in capitals and must still lead to the picture viewer.
  await app.button(`${SITE}.PNG`).click();
  const picture = page.getByRole('img', { name: SITE });
  // The width is 0 until the picture has loaded, so an element with a broken source does not pass.
  await expect
    .poll(() => picture.evaluate((image: HTMLImageElement) => image.naturalWidth))
    .toBeGreaterThan(0);
  await answer(SITE, '取消');
  // Both files hold the same single letter; the differing names alone lead to the two different
  // reasons.
  for (const [name, reason] of [
    ['broken.png', '图片加载失败'],
    ['refused.webp', '不支持的图片格式'],
  ] as const) {
    await app.button(name).click();
    await app.shows(reason);
    await answer(name, '取消');
  }
});

test('a folder is packed, unpacked, copied, moved, renamed, downloaded and deleted', async () => {
  await openFolder('/整理', { [`${SITE}/首页 #1.html`]: '你好', [`${SITE}/图/标志.png`]: PICTURE });
  // Kept from before the packing, as the measure for what comes out of the archive.
  const site = treeOf(onFirst('整理', SITE));

  await press(row(SITE), '压缩');
  await page.getByLabel('压缩包名称').fill(' ');
  await app.button('开始压缩').click();
  await app.dialog('压缩文件').getByText('请输入压缩包名称').waitFor();
  // The blanks around the name are dropped, giving "备份.zip", whereas blanks alone were refused
  // above.
  await page.getByLabel('压缩包名称').fill(' 备份 ');
  await answer('压缩文件', '开始压缩');
  await finishTask();
  await app.button('备份.zip').click();
  // The folder proposed for unpacking is the archive's path without its extension.
  await app.shows('/整理/备份');
  await answer('解压文件', '开始解压');
  await finishTask();
  expect(treeOf(onFirst('整理/备份', SITE))).toEqual(site);

  await app.button('新建').click();
  // Inserted text goes to whatever has the focus, so typing any earlier would be lost. The same
  // wait after Enter shows that the dialog stays ready for another folder.
  await page.locator('input[placeholder=请输入文件夹名称]:focus').waitFor();
  await page.keyboard.insertText('目标');
  await page.keyboard.press('Enter');
  await row('目标').waitFor();
  await page.locator('input[placeholder=请输入文件夹名称]:focus').waitFor();
  await answer('新建', '关闭');

  await tick(row(SITE));
  await tick(row('备份.zip'));
  await app.button('添加到剪切板').click();
  await app.button('目标').click();
  await tick(clipboard().getByRole('row', { name: SITE }));
  await app.button('复制到当前目录').click();
  await answer('复制确认', '复制');
  await finishTask();
  // The site is already in the target from the copy, the archive is not. The move takes the
  // archive and drops it from the clipboard, but leaves the site there and in its old place.
  await tick(clipboard().getByRole('row', { name: SITE }));
  await tick(clipboard().getByRole('row', { name: '备份.zip' }));
  await app.button('移动到当前目录').click();
  await answer('移动确认', '移动');
  await finishTask();
  await row('备份.zip').waitFor();
  expect(existsSync(onFirst('整理/备份.zip'))).toBe(false);
  expect(await clipboard().locator('.cut').allInnerTexts()).toEqual([SITE]);
  expect(await app.button('移除选中').isDisabled()).toBe(true);
  await app.button('清空').click();
  await answer('清空确认', '确定');

  await press(row('备份.zip'), '重命名');
  await page.locator('input[placeholder=请输入新名称]:focus').waitFor();
  // The typed text takes the place of the stem, and the extension is kept.
  await page.keyboard.insertText('旧 +');
  await page.keyboard.press('Enter');
  await row('旧 +.zip').waitFor();

  await press(row(SITE), '权限');
  await page.getByText('自定义', { exact: true }).click();
  // 8 is no octal digit, so 758 cannot be confirmed.
  await page.getByPlaceholder('请输入八进制权限').fill('758');
  expect(await app.button('确认设置').isDisabled()).toBe(true);
  await page.getByPlaceholder('请输入八进制权限').fill('750');
  await page.getByText('包含子目录和文件').click();
  await answer('权限设置', '确认设置');
  await row(SITE).getByText('kivoran').waitFor();
  // The mask drops the file type from the mode. A file two levels down is checked, because the
  // setting was to include what lies below.
  expect(statSync(onFirst('整理/目标', SITE, '图/标志.png')).mode & 0o777).toBe(0o750);

  for (const [name, title] of [
    [SITE, '文件夹下载'],
    ['旧 +.zip', '文件下载'],
  ] as const) {
    await press(row(name), '下载');
    await press(app.dialog(title), '下载');
    await app.closeMonitor();
  }
  // The downloads may still be written after the monitor is closed, hence the poll. The folder
  // must arrive as a folder, with the same tree as on the node.
  await expect.poll(() => treeOf(join(app.profile, 'downloads'))).toEqual(treeOf(onFirst('整理/目标')));

  // For the first seconds the button counts down and is disabled. The click on "确认删除" waits until
  // the label has changed.
  await press(row(SITE), '删除');
  expect(
    await app
      .dialog('删除确认')
      .getByRole('button', { name: /^删除 \(\ds\)$/ })
      .isDisabled(),
  ).toBe(true);
  first.faults.set('/file/delete', { refuse: '文件被占用' });
  await app.button('确认删除').click();
  // The refusal appears inside the dialog, which stays open so that the same question can be
  // answered again.
  await app.dialog('删除确认').getByText('文件被占用').waitFor();
  first.faults.clear();
  await answer('删除确认', '确认删除');
  await expect.poll(names).toEqual(['旧 +.zip']);

  await press(crumbs(), '整理');
  await tick(row('目标'));
  await tick(row('备份'));
  await app.button('批量删除').click();
  await answer('批量删除确认', '确认删除');
  await finishTask();
  await expect.poll(names).toEqual([SITE]);
});

test('what changes in the background appears by itself, and the ticks stay', async () => {
  await openFolder('/打包', { '甲.txt': '', '乙/丙.txt': '' });
  // Keeps the packing unfinished until its monitor is closed and a row is ticked. The new archive
  // must then show up without a refresh, and the tick must survive the new listing.
  first.tasks.pause();
  await press(row('乙'), '压缩');
  await answer('压缩文件', '开始压缩');
  await app.closeMonitor();
  await tick(row('甲.txt'));
  first.tasks.resume();
  await row('乙.zip').waitFor();
  await app.shows('已选择 1 项');

  await app.button('添加到剪切板').click();
  await app.button('乙').click();
  await tick(clipboard().getByRole('row', { name: '甲.txt' }));
  // Takes the place of the node's own copying: the file is written here, and the reply names no
  // task, so no monitor has to be closed.
  first.answer('POST /file/copy', () => {
    writeFileSync(onFirst('打包/乙/甲.txt'), '');
    return good();
  });
  const late = first.faults.hold('/file/copy');
  await app.button('复制到当前目录').click();
  await answer('复制确认', '复制');
  await late.reached;
  // Ticked while the copy is under way, so the listing that follows it has a tick to preserve.
  await tick(row('丙.txt'));
  await late.release();
  await row('甲.txt').waitFor();
  await app.shows('已选择 1 项');
});

test('a double click opens one folder, and does not answer the question that it asks', async () => {
  await openFolder('/双击', { '甲/乙/丙.txt': '' });
  await app.doubleClick(app.button('甲'), row('乙'));
  // Had the second click gone one level deeper, "丙.txt" would be listed instead.
  expect(await names()).toEqual(['乙']);

  await app.doubleClick(row('乙').getByRole('button', { name: '下载' }), app.dialog('文件夹下载'));
  // The dialog is still there to be answered, so the second click of the pair has not confirmed
  // it.
  await press(app.dialog('文件夹下载'), '下载');
  await app.closeMonitor();
});

test('a node fetches an address, and the dialog stays until it has a task', async () => {
  const port = await freePort();
  const server = createServer((_request, response) => response.end('内容')).listen(port, '127.0.0.1');
  await openFolder('/远程下载');
  await app.button('远程下载').first().click();
  const dialog = app.dialog('远程下载');
  // The page does not judge the address itself: the request reaches the node, and the reason comes
  // back from there.
  await page.getByLabel('下载链接').fill('不是链接');
  const reply = first.faults.hold('/file/download-remote');
  await app.button('开始下载').click();
  await reply.reached;
  // Escape during the request must not close the dialog, or the reason would have nowhere to
  // appear.
  await page.keyboard.press('Escape');
  await reply.release();
  await dialog.getByText('无法访问下载链接').waitFor();

  // Blanks around the address are dropped, and a blank name counts as none, so the file is called
  // "a.txt" after the address.
  await page.getByLabel('下载链接').fill(` http://127.0.0.1:${port}/a.txt `);
  await page.getByLabel('保存文件名（可选）').fill(' ');
  await answer('远程下载', '开始下载');
  await finishTask();
  server.close();
  await row('a.txt').waitFor();

  // A reply that succeeds but names no task must be reported, since there is nothing to follow.
  first.answer('POST /file/download-remote', () => good({}));
  await app.button('远程下载').first().click();
  await page.getByLabel('下载链接').fill('x');
  await app.button('开始下载').click();
  await dialog.getByText('未返回任务ID').waitFor();
  await answer('远程下载', '取消');
});

test('ticks outlast pages and the filter, and a deep path is shortened', async () => {
  const tree = Object.fromEntries(
    Array.from({ length: 60 }, (_, index) => [`File ${index}`, 'x'.repeat(index)]),
  );
  await openFolder('/a/b/c/d/e/f/g', tree);
  await page.getByRole('columnheader', { name: '名称' }).click();
  await tick(row('File 2'));
  await page.locator('.btn-next').click();
  await tick(row('File 59'));
  // Case does not matter: "File 1" and "File 10" to "File 19" make 11. Neither ticked file is
  // among them, yet both still count.
  await page.getByLabel('搜索文件名...').fill('file 1');
  await app.shows('共 11 条数据');
  await app.shows('已选择 2 项');
  // The blank at the end is part of the search. No name has a "1" followed by a blank, while a
  // trimmed search would have found some.
  await page.getByLabel('搜索文件名...').fill('1 ');
  await app.shows('未找到匹配的文件');
  await page.getByLabel('搜索文件名...').fill('');

  // "b" and "c" are left out: the root, the first folder and the last four remain.
  expect(await crumbs().getByRole('button').allInnerTexts()).toEqual(['根目录', 'a', 'd', 'e', 'f', 'g']);
  await press(crumbs(), 'd');
  await expect.poll(names).toEqual(['e']);
  expect(await page.getByText('已选择').count()).toBe(0);
});

test('two nodes with the same folders are never mixed up', async () => {
  // The same path with other content on the second node, so a mix-up shows in the text and not
  // just in the names.
  plant(second.root, { 'www/同名.txt': '乙', 'www/只在乙.txt': '' });
  await openFolder('/www', { '同名.txt': '甲', '子/文件': '' });
  await row('同名.txt').getByRole('button', { name: '到剪切板' }).click();
  await press(crumbs(), '根目录');
  await app.button('www').click();
  await tick(row('同名.txt'));
  await tick(clipboard().getByRole('row', { name: '同名.txt' }));

  // Leaves a listing of the first node pending across the switch, to be answered once the second
  // node's folder is on screen.
  const late = first.faults.hold('/file-list');
  await app.button('刷新').click();
  await late.reached;
  // The second node opens at its root and not in the folder shown for the first; the one listing
  // asked of it is for "%2F".
  await app.pickNode('乙');
  await row('www').waitFor();
  // The overview, where the window began, has asked it how it is.
  expect(second.calls.map(({ path }) => path).filter((path) => path !== '/system')).toEqual([
    '/file-list?path=%2F',
  ]);
  await app.button('www').click();
  await row('只在乙.txt').waitFor();
  await late.release();
  await app.settled();
  // The late reply has been dealt with by now and must not have replaced this listing. Ticks and
  // clipboard entries of the first node do not show here either.
  expect((await names()).sort()).toEqual(['只在乙.txt', '同名.txt']);
  expect(await page.getByText('已选择').count()).toBe(0);
  expect(await clipboard().getByRole('row').count()).toBe(0);

  await app.pickNode('甲');
  await app.button('子').click();
  // The first node's clipboard is back, but without its tick, so there is nothing selected to
  // move.
  expect(await app.button('移动到当前目录').isDisabled()).toBe(true);
  await tick(clipboard().getByRole('row', { name: '同名.txt' }));
  const move = first.faults.hold('/file/move');
  await app.button('移动到当前目录').click();
  await answer('移动确认', '移动');
  await app.pickNode('乙');
  // Puts a file of the same name on the second node's clipboard while the move on the first is
  // pending. The finished move must not strike this entry off.
  await row('同名.txt').getByRole('button', { name: '到剪切板' }).click();
  await move.release();
  await finishTask();
  expect(await clipboard().locator('.cut').allInnerTexts()).toEqual(['同名.txt']);
  expect(readFileSync(onFirst('www/子/同名.txt'), 'utf8')).toBe('甲');
  // Neither the move nor the questions about its task may go to the node now on screen.
  expect([posts(second), second.calls.filter(({ path }) => path.startsWith('/tasks'))]).toEqual([[], []]);
});

test('a folder of thousands of entries is listed', async () => {
  const paths = Array.from({ length: 10_000 }, (_, index) => [`${index}.txt`, '']);
  await openFolder('/归档', Object.fromEntries(paths));
  await app.shows(`共 ${paths.length} 条数据`);
});

test.each([
  ['refuses', { refuse: '没有权限' }, '没有权限'],
  ['has no such path', { missing: true }, '请求失败 (HTTP 404)'],
  ['breaks off', { cut: true }, /^请求节点 1 失败: /],
])('the listing empties and gives the reason when a node %s', async (_, fault, reason) => {
  await openFolder('/故障', { 'a.txt': '' });
  await row('a.txt').waitFor();
  first.faults.set('/file-list', fault);
  await app.button('刷新').click();
  await page.getByText(reason).waitFor();
  // The old rows must not stay beside the reason, as they would pass for the present state.
  expect(await names()).toEqual([]);
  // Without this the fault would answer the retry as well.
  first.faults.clear();
  await app.button('重试').click();
  await row('a.txt').waitFor();
});
