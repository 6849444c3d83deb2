/*
 * Takes the cloud storage pages through S3, SFTP and WebDAV, each against a local peer. The same
 * planted files go up through the pages, come back through tasks and are compared on disk. The
 * helpers work on whichever page is open: `runOnRow` and `upload` start a task and let
 * `finishTask` wait for it. The tests share one app and its folders, but each adds what it needs
 * beyond the S3 credential and the planted tree.
 */
import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import {
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  rmdirSync,
  symlinkSync,
  truncateSync,
} from 'node:fs';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { Locator, Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { startS3 } from './peers/s3';
import { startSshd } from './peers/sshd';
import { startWebdav } from './peers/webdav';
import { plant, treeOf } from './trees';

/**
 * Names with blanks, `#` and `%` break wherever a path is put into an address without escaping.
 * `50%25` would turn into `50%` if it were decoded once too often.
 */
const SITE = '官网 #1 100%';
const NOTE = '说明 #2 50%25.txt';
/**
 * The preview must show the tags as text, so its text content has to equal this exactly.
 */
const NOTE_TEXT = '第一行\n<b>第二行</b>';

let app: App;
let page: Page;
let s3: Awaited<ReturnType<typeof startS3>>;
let sshd: Awaited<ReturnType<typeof startSshd>>;
let webdav: Awaited<ReturnType<typeof startWebdav>>;

const local = (...names: string[]) => join(app.profile, 'local', ...names);
const downloaded = (name: string) => join(app.profile, 'downloads', name);
const addCredential = (name: string, type: string, config: object) =>
  page.evaluate((credential) => api.credentialCreate(credential), {
    name,
    type,
    config: JSON.stringify(config),
  });

beforeAll(async () => {
  [app, s3, sshd, webdav] = await Promise.all([
    // Chromium reads the names of dropped files by its locale.
    openApp({ env: { LC_ALL: 'C.UTF-8' } }),
    startS3(),
    startSshd(),
    startWebdav(),
  ]);
  page = app.page;
  // SFTP and WebDAV get their credentials in their own tests.
  await addCredential('存储桶', 's3', s3.config);
  plant(local(), {
    [NOTE]: NOTE_TEXT,
    'logo.png': readFileSync('renderer/img/logo.png'),
    [`${SITE}/首页.html`]: '首页',
    [`${SITE}/空文件`]: '',
    [`${SITE}/资源/a+b&c.bin`]: randomBytes(300),
  });
  // A relative link, to see what each storage makes of it.
  symlinkSync('首页.html', local(SITE, '链接.html'));
});
afterAll(() => Promise.all([app.close(), s3.stop(), sshd.stop(), webdav.stop()]));

const press = (within: Locator, name: string) => within.getByRole('button', { name, exact: true }).click();
const table = () => page.locator('main .el-table');
/**
 * Compares the whole title, since one name may be part of another.
 */
const row = (name: string) =>
  table()
    .getByRole('row')
    .filter({ has: page.getByTitle(name, { exact: true }) });
const buttonsOf = (name: string) => row(name).getByRole('cell').last().getByRole('button').allInnerTexts();
const crumbs = () => page.getByRole('navigation', { name: '当前路径' });
const drawer = () => app.dialog('上传文件');
const names = () => table().locator('.name').allInnerTexts();
/**
 * Polls until the names stand in exactly this order, which also waits for a listing under way.
 */
const lists = (...expected: string[]) => expect.poll(names).toEqual(expected);

async function close(dialog: Locator, button: string) {
  await press(dialog, button);
  await dialog.waitFor({ state: 'hidden' });
}

async function answer(title: string, text: string) {
  await app.dialog(title).getByRole('textbox').fill(text);
  await close(app.dialog(title), '确定');
}

async function createFolder(name: string) {
  await app.button('新建').click();
  await answer('新建文件夹', name);
}

/** Closes the monitor once the task has ended. Its own poll would take seconds to say so. */
async function finishTask() {
  // The dialog shows that the task has been started. Without this wait the list could still be
  // empty, and `every` is true of an empty list.
  await app.dialog('任务进度').waitFor();
  const states = () => page.evaluate(async () => (await api.taskList()).map(({ status }) => status));
  // Covers all tasks in the list, so a failed one keeps this waiting until it times out.
  await expect.poll(states).toSatisfy((all: string[]) => all.every((s) => s === 'completed'));
  await app.closeMonitor();
}

/** Starts the task of a row through its question. */
async function runOnRow(name: string, action: '下载' | '删除', question: string, button = `确定${action}`) {
  await press(row(name), action);
  await app.shows(question);
  await press(app.dialog(`${action}确认`), button);
  await finishTask();
}

async function upload(count: number) {
  // The number is part of the button's name, so pressing it also checks how many entries are
  // gathered.
  await press(drawer(), `开始上传 (${count})`);
  await finishTask();
  await close(drawer(), '关闭此对话框');
}

/** Uploads the site, the note and the picture, each gathered in another way. */
async function uploadEverything() {
  await app.button('上传').click();
  // The answers are used in turn, so the folder's comes first, as its button is pressed first.
  app.answerDialogs(local(SITE), local(NOTE));
  await press(drawer(), '选择文件夹');
  await app.shows('待上传（0 个文件, 1 个文件夹）');
  await press(drawer(), '选择文件');
  await app.shows('待上传（1 个文件, 1 个文件夹）');
  // The note is dropped although it was already chosen, and is not counted twice: site, note and
  // picture make 3.
  await app.drop(local('logo.png'), local(NOTE));
  await upload(3);
}

async function previewBoth() {
  await press(row(NOTE), NOTE);
  expect(await app.dialog(`预览 - ${NOTE}`).locator('.block').textContent()).toBe(NOTE_TEXT);
  await close(app.dialog(`预览 - ${NOTE}`), '关闭此对话框');

  await press(row('logo.png'), '预览');
  // Decoding fails on damaged data, so this proves a real picture and not just an element.
  await page.getByAltText('logo.png').evaluate((image: HTMLImageElement) => image.decode());
  await close(app.dialog('预览 - logo.png'), '关闭');
}

test('S3: a tree goes up and comes back, and a presigned link works in curl', async () => {
  await app.visit('/cloud/s3');
  await app.shows('此目录为空');
  await createFolder('a/b');
  await app.shows('folderName 包含非法字符');
  await createFolder(' 站点 ');
  await press(row('站点'), '站点');
  await app.shows('此目录为空');

  await uploadEverything();
  await lists(SITE, 'logo.png', NOTE);
  expect(await buttonsOf(SITE)).toEqual(['下载', '删除']);
  expect(await buttonsOf(NOTE)).toEqual(['下载', '预览', '预签名', '删除']);
  await previewBoth();

  const presign = app.dialog('预签名下载链接');
  await press(row(NOTE), '预签名');
  await app.choose('有效期', '7 天');
  await press(presign, '生成链接');
  const url = await presign.getByLabel('预签名链接').inputValue();
  // Seven days are 7 × 86,400 = 604,800 seconds.
  expect(url).toContain('X-Amz-Expires=604800');
  // `-f` makes curl fail on an HTTP error instead of printing its page, and `--noproxy` keeps the
  // request off any proxy.
  expect((await promisify(execFile)('curl', ['-fsS', '--noproxy', '*', url])).stdout).toBe(NOTE_TEXT);
  await close(presign, '关闭');
  // Opened again, the dialog is back at one hour and has not kept the seven days.
  await press(row(NOTE), '预签名');
  await presign.getByText('1 小时').waitFor();
  await close(presign, '取消');

  await runOnRow(SITE, '下载', `确定要下载文件夹"${SITE}"吗？`);
  // A bucket has no place for links.
  expect(treeOf(downloaded(SITE))).toEqual({ ...treeOf(local(SITE)), '链接.html': undefined });
  await runOnRow('logo.png', '下载', '确定要下载"logo.png"吗？');
  expect(readFileSync(downloaded('logo.png'))).toEqual(readFileSync(local('logo.png')));

  await runOnRow(NOTE, '删除', `确定要删除文件"${NOTE}"吗？此操作不可恢复！`);
  await lists(SITE, 'logo.png');
  await press(crumbs(), '根目录');
  await runOnRow('站点', '删除', '确定要删除文件夹"站点"及其所有内容吗？此操作不可恢复！');
  await app.shows('此目录为空');
});

test('S3: a long folder comes twenty at a time, and the upload list refuses what is too large', async () => {
  const files = Array.from({ length: 25 }, (_, index) => `${10 + index}.log`);
  plant(local('logs'), Object.fromEntries([...files, 'large.iso'].map((name) => [name, name])));
  // One byte above the limit of 1024 ** 3.
  truncateSync(local('logs', 'large.iso'), 1024 ** 3 + 1);
  await app.visit('/cloud/s3');
  await createFolder('日志');
  await press(row('日志'), '日志');
  await app.button('上传').click();
  // Drops 26 files, of which the large one is refused, so 25 go up.
  await app.drop(...readdirSync(local('logs')).map((name) => local('logs', name)));
  await app.shows('large.iso 超过 1GB 限制，已拒绝上传');
  await upload(25);

  // The folder's own marker is one of the twenty.
  await lists(...files.slice(0, 19));
  await app.button('下一页').click();
  // The marker and 25 files make 26 entries: 20 on the first page, and the last 6 files here.
  await lists(...files.slice(19));
  await app.shows('第 2 页');
  expect(await app.button('下一页').isDisabled()).toBe(true);
  await app.button('回到顶部').click();
  await lists(...files.slice(0, 19));
});

test('SFTP: search, upload, rename, download and delete; another credential starts afresh', async () => {
  const remote = join(app.profile, 'remote');
  mkdirSync(remote);
  await addCredential('服务器', 'ssh-sftp', sshd.config);
  await addCredential('口令有误', 'ssh', { ...sshd.config, authMethod: 'password', password: 'wrong' });
  await app.visit('/cloud/sftp');
  await app.shows('请先选择 SSH 凭证');
  await app.choose('请选择 SSH 凭证', '服务器');
  const search = page.getByPlaceholder('搜索文件名...');
  // Walks down from the root to the remote folder. Each name is searched in capitals, which shows
  // that the filter ignores case.
  for (const folder of remote.split('/').filter(Boolean)) {
    await search.fill(folder.toUpperCase());
    await press(table(), folder);
  }
  await app.shows('此目录为空');
  await search.clear();
  await lists('..');

  await createFolder('站点');
  await press(row('站点'), '站点');
  await lists('..');
  await uploadEverything();
  await table().getByTitle(NOTE).waitFor();
  // Unlike the bucket, SFTP keeps the link, so the trees are equal as a whole.
  expect(treeOf(join(remote, '站点', SITE))).toEqual(treeOf(local(SITE)));
  expect(await buttonsOf('..')).toEqual([]);
  expect(await buttonsOf(SITE)).toEqual(['下载', '重命名', '删除']);
  await previewBoth();

  await press(row(SITE), '重命名');
  const title = `重命名 文件夹"${SITE}"`;
  // A blank name is refused and the dialog stays open for `answer` to fill in. The new name holds
  // `%41`, which would become `A` if something decoded it.
  await app.dialog(title).getByRole('textbox').fill('  ');
  await app.shows('名称不能为空');
  await answer(title, '新站 %41');
  await runOnRow('新站 %41', '下载', '确定要下载文件夹"新站 %41"吗？', '确定');
  expect(treeOf(downloaded('新站 %41'))).toEqual(treeOf(local(SITE)));

  // A link to a folder outside the remote tree. It is made behind the app's back, so the crumb is
  // pressed to list the folder again.
  symlinkSync(local(SITE), join(remote, '站点', '捷径'));
  await press(crumbs(), '站点');
  await press(row('捷径'), '捷径');
  await app.dialog('预览 - 捷径').getByRole('alert').getByText('不支持预览此类型文件').waitFor();
  await close(app.dialog('预览 - 捷径'), '关闭');
  // Two quick clicks must go up one level, not two: the list still shows 站点, which lies in the
  // parent.
  await app.doubleClick(button(table(), '..'), row('站点'));
  await lists('..', '站点');
  await runOnRow('站点', '删除', '确定要删除文件夹"站点"吗？此操作不可恢复！');
  await lists('..');
  // Deleting the folder removed the link in it but did not follow it to its target.
  expect(existsSync(local(SITE, '首页.html'))).toBe(true);

  // Leaves a search behind, so that the change of credential has something to reset along with the
  // list and the path.
  await search.fill('.');
  await app.choose('请选择 SSH 凭证', '口令有误');
  await table().locator('.failed').getByText('SSH 连接失败').waitFor();
  expect([await names(), await search.inputValue(), await crumbs().innerText()]).toEqual([[], '', '根目录']);
});

test('WebDAV: files go up and come back; a failure is shown with its reason', async () => {
  await addCredential('网盘', 'webdav', webdav.config);
  await addCredential('密码有误', 'webdav', { ...webdav.config, password: 'wrong' });
  await app.visit('/cloud/webdav');
  await app.choose('请选择 WebDAV 凭证', '密码有误');
  await table().getByText('读取目录失败：认证失败，请检查用户名和密码').waitFor();
  await app.choose('请选择 WebDAV 凭证', '网盘');
  await app.shows('此目录为空');

  await createFolder('资料');
  await lists('资料');
  // Folders offer no download here, in contrast to S3 and SFTP.
  expect(await buttonsOf('资料')).toEqual(['重命名', '删除']);
  await press(row('资料'), '资料');
  await app.shows('此目录为空');

  plant(local(), { '~草稿': '' });
  await app.button('上传').click();
  expect(await app.button('选择文件夹').count()).toBe(0);
  // The draft is dropped first, so the refusal names it as `items[0]`. Once it is removed, the
  // other two go up without being chosen again.
  await app.drop(local('~草稿'), local(NOTE), local(SITE, '空文件'));
  await press(drawer(), '开始上传 (3)');
  await drawer().getByRole('alert').getByText('items[0].localPath 包含非法字符').waitFor();
  await press(drawer().getByRole('row', { name: '~草稿' }), '移除');
  await app.shows('待上传（2 个文件）');
  await upload(2);
  await row('空文件').getByText('0 B').waitFor();

  await runOnRow(NOTE, '下载', `确定要下载"${NOTE}"吗？`);
  expect(readFileSync(downloaded(NOTE), 'utf8')).toBe(NOTE_TEXT);
  await press(row(NOTE), '重命名');
  // The name is taken by the file uploaded before, and the refusal leaves both files in place.
  await answer('重命名', '空文件');
  await app.shows('重命名失败：目标名称已存在');
  await press(row(NOTE), '重命名');
  // Typing goes straight to the focused field and has to replace the old name, as the row is then
  // looked up by `note.txt` alone.
  await app.dialog('重命名').locator('input:focus').waitFor();
  await page.keyboard.type('note.txt');
  await page.keyboard.press('Enter');
  await row('note.txt').waitFor();
  expect(readdirSync(join(webdav.files, '资料')).sort()).toEqual(['note.txt', '空文件']);

  await press(crumbs(), '根目录');
  await runOnRow('资料', '删除', '确定要删除文件夹"资料"及其所有内容吗？此操作不可恢复！');
  await app.shows('此目录为空');
  expect(readdirSync(webdav.files)).toEqual([]);

  // The bytes b2 e2 are not valid UTF-8, so the path is built as a buffer; a string could not hold
  // them. The row shows them percent-encoded and offers no buttons.
  const nameInGbk = Buffer.concat([Buffer.from(`${webdav.files}/`), Buffer.from([0xb2, 0xe2])]);
  mkdirSync(nameInGbk);
  await app.button('刷新').click();
  await row('%b2%e2').getByText('名称编码无法识别').waitFor();
  expect(await row('%b2%e2').getByRole('button').count()).toBe(0);
  rmdirSync(nameInGbk);
});
