/*
 * Drives the container page of a running app against two simulated nodes, and checks both what the
 * page shows and what the nodes received or hold. Both nodes have a container called web but with
 * different images, so an answer shown under the wrong node can be told apart. The tests share one
 * window and the nodes' state and must run in this order: the backup deleted from the list of all
 * sits beside one made earlier, and the last test can delete mysql8 only because an earlier one
 * stopped it.
 */
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

const PASSWORD = 'r00t-s3cret';
/**
 * Port 3306 is bound on the host and 33060 has no binding, yet both count as ports of the card.
 * The memory, 512 * 2 ** 20 = 536870912 bytes, is what the restored backup must bring back.
 */
const MYSQL = {
  name: 'mysql8',
  image: 'mysql:8.4',
  env: [`MYSQL_ROOT_PASSWORD=${PASSWORD}`, 'TZ=Asia/Shanghai'],
  ports: { '3306': [{ hostIp: '127.0.0.1', hostPort: '3306' }], '33060': [] },
  volumes: ['/var/lib/mysql'],
  labels: { 'managed-by': 'kvr' },
  memory: 512 * 2 ** 20,
};
/**
 * The two places differ in nodeId alone, so deleting by container name only would take the
 * password of the other node as well.
 */
const passwordPlace = (nodeId: number) =>
  ({ nodeId, serviceType: 'mysql', containerName: 'mysql8' }) as const;

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  first = await fleet.startNode(1, { remark: '甲' });
  second = await fleet.startNode(2, { remark: '乙' });
  // The containers run before the page is visited, so its first list already holds them.
  first.containers.run(MYSQL);
  first.containers.run({ name: 'web', image: 'nginx:latest' });
  second.containers.run({ name: 'web', image: 'caddy:2' });
  await app.visit('/node/container');
});
// Also runs after a failed test, so that a refusal set there does not spoil the next one.
afterEach(() => [first, second].forEach((node) => node.faults.clear()));
// The fleet was made from the page, so it is stopped while the page still exists.
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const card = (name: string) => page.getByRole('article', { name, exact: true });
/**
 * Reads the names in page order at once, without waiting. Poll it after anything that redraws the
 * cards.
 */
const cardNames = () => page.locator('article header b').allTextContents();
const lastCall = (node: FleetPeer, method: string) => node.calls.findLast((call) => call.method === method);

/**
 * The entry is sought in the whole page, not in the card, so just one open menu may offer it.
 */
async function fromMenu(name: string, entry: string) {
  await button(card(name), '更多').click();
  await page.getByRole('menuitem', { name: entry }).click();
}
/**
 * Waits until the dialog is gone, as tests open the same dialog again for another container.
 */
async function close(dialog: Locator) {
  await dialog.getByRole('button', { name: '关闭' }).first().click();
  await dialog.waitFor({ state: 'hidden' });
}

test('the search takes name and image as typed, and a card leads to its ports and details', async () => {
  const search = page.getByPlaceholder('搜索容器名称或镜像...');
  await card('web').waitFor();
  // NGINX finds the image nginx:latest whatever the case, while the leading space in " web" is
  // kept and so matches nothing. The empty text comes last and gives the later steps both cards
  // back.
  for (const [text, names] of [
    ['NGINX', ['web']],
    [' web', []],
    ['', ['mysql8', 'web']],
  ] as const) {
    await search.fill(text);
    await expect.poll(cardNames).toEqual(names);
  }

  await button(card('mysql8'), '+1').click();
  await app.dialog('端口映射 - mysql8').getByText('33060/tcp').waitFor();
  await close(app.dialog('端口映射 - mysql8'));

  const details = app.dialog('容器详情 - mysql8');
  // The second round proves that a password revealed in the first is hidden again when the dialog
  // reopens.
  for (let opening = 0; opening < 2; opening++) {
    await fromMenu('mysql8', '容器详情');
    await details.getByText('自动刷新').waitFor();
    expect(await details.innerHTML()).toContain('Asia/Shanghai');
    // The markup is searched rather than the visible text, so a password merely hidden by styling
    // would be found too.
    expect(await details.innerHTML()).not.toContain(PASSWORD);
    await button(details, '显示 MYSQL_ROOT_PASSWORD').click();
    await details.getByText(PASSWORD).waitFor();
    await close(details);
  }
});

test('the log is read, saved and cleaned, and a late one never shows for another container', async () => {
  const log = app.dialog('容器日志');
  // Held before the click, so the log of web is still under way when the dialog is opened for
  // mysql8.
  const late = first.faults.hold('/containers/web/logs');
  await button(card('web'), '日志').click();
  await close(log);
  await button(card('mysql8'), '日志').click();
  await log.getByText('mysql:8.4 started').waitFor();
  await late.release();
  // Without this wait the next check could pass simply because the late log had not been drawn
  // yet.
  await app.settled();
  expect(await log.textContent()).not.toContain('nginx');

  await button(log, '下载').click();
  const downloads = join(app.profile, 'downloads');
  const saved = () =>
    readdirSync(downloads).find((name) => /^container-mysql8-logs-[\dT-]{19}\.txt$/.test(name));
  // Until the file exists the callback throws, which the poll treats as one more failed attempt.
  // It ends when the file is complete.
  await expect
    .poll(() => readFileSync(join(downloads, saved()!), 'utf8'))
    .toBe(first.containers.get('mysql8').log);

  // Both buttons have the same name: the first is in the log, the second in the question that it
  // opens.
  async function clean() {
    await button(log, '清理').click();
    await button(app.dialog('清理容器日志'), '清理').click();
    await app.dialog('清理容器日志').waitFor({ state: 'hidden' });
  }
  // Stands for a node whose program does not know the call. The log must then stay on the screen,
  // and the same steps succeed once the fault is cleared.
  first.faults.set('/containers', { missing: true });
  await clean();
  await app.shows('当前被控版本较低，暂不支持清理容器日志。请先升级被控程序后再试');
  expect(await log.textContent()).toContain('mysql:8.4 started');
  first.faults.clear();
  await clean();
  await app.shows('暂无日志（可能是新容器，或日志已被清理）');
  expect(await button(log, '下载').isDisabled()).toBe(true);
  await close(log);
});

test('the terminal opens in the container of its card and ends with its dialog', async () => {
  const terminal = app.dialog('容器终端');
  first.faults.set('/containers/web/terminal', { refuse: '' });
  await button(card('web'), '终端').click();
  await terminal.getByRole('alert').waitFor();
  await close(terminal);

  await button(card('mysql8'), '终端').click();
  await terminal.getByText('已连接').waitFor();
  // The typed line does not contain 42号, so finding it proves that the shell ran the command and
  // did not just echo it. The last character also shows that text beyond ASCII passes both ways.
  await page.keyboard.type('echo $((6 * 7))号\n');
  await terminal.getByText('42号').waitFor();
  // The shade: what runs in the shell must outlive a click that misses the dialog.
  await page.mouse.click(5, 300);
  // Gives the stray click time to take effect. The close that follows needs the dialog to be still
  // there.
  await app.settled();
  await close(terminal);
  await expect.poll(first.openSockets).toBe(0);
});

test("a container's shell has the size of its frame, and keeps it in a smaller one", async () => {
  const terminal = app.dialog('容器终端');
  const rows = () => terminal.locator('.xterm-rows > div').allTextContents();
  // The last two rows that are not blank: normally the output of a command and the prompt after
  // it.
  const lastRows = async () =>
    (await rows())
      .map((row) => row.trim())
      .filter(Boolean)
      .slice(-2);
  await button(card('mysql8'), '终端').click();
  await terminal.getByText('已连接').waitFor();
  await page.keyboard.type("PS1='> '; clear\n");
  await expect.poll(lastRows).toEqual(['>']);
  // 4 + 9 * 10 = 94 characters, 96 with the prompt. In a shell of the usual 80 columns this would
  // wrap and not come back as one row.
  const line = `echo${' abcdefghi'.repeat(9)}`;
  await page.keyboard.type(line);
  await expect.poll(lastRows).toEqual([`> ${line}`]);
  // Discards the long line, or the next command would be appended to it.
  await page.keyboard.press('Control+u');

  // Taken before the window shrinks: the shell must go on reporting this number of rows, whatever
  // its columns.
  const size = new RegExp(`^${(await rows()).length} \\d+$`);
  await page.setViewportSize({ width: 800, height: 700 });
  const frame = (await terminal.locator('.place').boundingBox())!;
  async function isCursorInFrame() {
    const cursor = await terminal.locator('.xterm-cursor').boundingBox();
    // There is none while its row is being drawn.
    return !!cursor && cursor.y >= frame.y && cursor.y + cursor.height <= frame.y + frame.height;
  }
  // The first command pushes the cursor down, the second takes it back to the top. It has to be
  // visible in the smaller frame in both cases.
  for (const command of ['seq 99', 'clear']) {
    await page.keyboard.type(`${command}; stty size\n`);
    await expect.poll(lastRows).toEqual([expect.stringMatching(size), '>']);
    await expect.poll(isCursorInFrame).toBe(true);
  }
  // The later tests use the same page and need the room.
  await page.setViewportSize({ width: 1600, height: 900 });
  await close(terminal);
});

test('a backup is made and brings the settings back', async () => {
  const drawer = app.dialog('备份管理 - mysql8');
  const monitor = app.dialog('任务进度');
  await fromMenu('mysql8', '备份管理');
  await drawer.getByText('暂无备份').waitFor();
  await button(drawer, '创建备份').click();
  await button(app.dialog('创建备份'), '创建').click();
  await monitor.getByText('已完成').waitFor();
  await close(monitor);
  // Sooner than the read that follows every creation after five seconds.
  await drawer.getByText('暂无备份').waitFor({ state: 'hidden', timeout: 3000 });

  // Changed on the node after the backup was made, so only a restore can turn 0 into the old value
  // again.
  first.containers.get('mysql8').settings.memory = 0;
  const restore = app.dialog('还原备份');
  await button(drawer, '还原').click();
  await restore.getByText('保留旧数据目录').click();
  await restore.getByText('仅还原配置').click();
  await button(restore, '还原').click();
  await monitor.getByText('已完成').waitFor();
  expect(lastCall(first, 'POST')?.body).toMatchObject({
    container: 'mysql8',
    type: 'config',
    keepOldData: true,
  });
  expect(first.containers.get('mysql8').settings.memory).toBe(MYSQL.memory);
  await close(monitor);
  await close(drawer);
});

test('a backup with an awkward name is deleted from the list of all, after a refusal', async () => {
  // In a query that is not encoded, # would cut the name short and & would start another
  // parameter, here even a second fileName.
  const file = join(first.root, 'backup', 'a&b', 'x #1&fileName=y.json');
  // Not recursive, so the backup folder itself must exist already.
  mkdirSync(join(file, '..'));
  writeFileSync(file, '{}');
  const drawer = app.dialog('备份管理');
  const question = app.dialog('删除备份');
  await app.button('备份').click();
  await button(drawer.getByRole('listitem').filter({ hasText: 'a&b' }), '删除').click();

  first.faults.set('/backups', { refuse: '磁盘只读' });
  await button(question, '确认删除').click();
  await question.getByText('磁盘只读').waitFor();
  first.faults.clear();
  await button(question, '确认删除').click();
  // The one left is the backup of mysql8 from the test before.
  await expect.poll(() => drawer.getByRole('listitem').count()).toBe(1);
  expect(existsSync(file)).toBe(false);
  await close(drawer);
});

test('a stop locks the cards of its own node only, and a late list never shows under another node', async () => {
  const stop = first.faults.hold('/containers/mysql8/stop');
  await button(card('mysql8'), '停止').click();
  // Resolves when the call has arrived at the node, so the lock is checked while the stop is
  // really under way.
  await stop.reached;
  expect(await button(card('web'), '停止').isDisabled()).toBe(true);

  // Set before the stop is released, or the list read after it could slip through. The cards stay
  // locked until that list is there.
  const list = first.faults.hold('/containers');
  await stop.release();
  await list.reached;
  expect(await button(card('web'), '停止').isDisabled()).toBe(true);

  await app.pickNode('乙');
  await card('web').getByText('caddy:2').waitFor();
  await button(card('web'), '停止').click();
  await button(card('web'), '启动').waitFor();
  await list.release();
  await app.settled();
  // A list of the first node would bring mysql8 back.
  expect(await cardNames()).toEqual(['web']);
  expect(await button(card('web'), '终端').isDisabled()).toBe(true);
  // The stop of the other web went to the second node alone.
  expect(first.containers.get('web').running).toBe(true);
});

test('a node that refuses shows its reason in place of the cards', async () => {
  first.faults.set('/containers', { refuse: 'Docker 未运行' });
  await app.pickNode('甲');
  await page.locator('.failed').getByText('Docker 未运行').waitFor();
  first.faults.clear();
  await app.button('重试').click();
  await card('mysql8').waitFor();
});

test.each(['restarting', 'paused'] as const)('a container that is %s can be stopped', async (state) => {
  // Set directly on the node, so the page learns of it only by the refresh.
  first.containers.get('web').state = state;
  await app.button('刷新').click();
  await card('web').locator('button[disabled]', { hasText: '终端' }).waitFor();
  await fromMenu('web', '删除容器');
  await app.shows('容器正在运行，请先停止容器再删除。');
  await close(app.dialog('删除容器'));
  await button(card('web'), '停止').click();
  // Started again, as the next test expects web to be running.
  await button(card('web'), '启动').click();
  await button(card('web'), '停止').waitFor();
});

test('only a stopped container is deleted, with its data and the password of its own node', async () => {
  const dialog = app.dialog('删除容器');
  await fromMenu('web', '删除容器');
  await dialog.getByText('容器正在运行，请先停止容器再删除。').waitFor();
  expect(await button(dialog, '确认删除').isDisabled()).toBe(true);
  await close(dialog);

  mkdirSync(join(first.root, 'mysql8'));
  const places = [passwordPlace(1), passwordPlace(2)];
  for (const place of places)
    await page.evaluate((record) => api.serviceCredUpsert(record), { ...place, password: PASSWORD });
  const storedFor = () =>
    page.evaluate(async () => (await api.serviceCredList()).map(({ nodeId }) => nodeId).toSorted());

  // A refused deletion must leave both passwords in place.
  first.faults.set('/containers/mysql8', { refuse: '设备忙' });
  await fromMenu('mysql8', '删除容器');
  await dialog.getByText('清理挂载数据目录').click();
  await button(dialog, '确认删除').click();
  await dialog.getByText('设备忙').waitFor();
  expect(await storedFor()).toEqual([1, 2]);

  first.faults.clear();
  // The choice to remove the data was made before the refusal and is not repeated, so the dialog
  // has to remember it.
  await button(dialog, '确认删除').click();
  await card('mysql8').waitFor({ state: 'detached' });
  expect(existsSync(join(first.root, 'mysql8'))).toBe(false);
  expect(await storedFor()).toEqual([2]);
});
