/*
 * Checks the task queue and the log page of one app against two simulated nodes, plus a real
 * command over SSH. Answers of a node are held back, refused or removed through its faults, and
 * the page is then compared with what the peer holds. App, page and nodes are shared, and tasks
 * begun in one test live on into the next, so the order of the tests matters.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { startSshd } from './peers/sshd';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let east: FleetPeer;
let west: FleetPeer;

const card = (type: string) => page.locator('.card', { hasText: type });
const cards = () => page.locator('.card b').allTextContents();

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  east = await fleet.startNode(1, { remark: '华东' });
  west = await fleet.startNode(2, { remark: '华西' });
});
afterAll(async () => {
  // The fleet was built on the app's page, so it is stopped while that page is still open.
  await fleet.stop();
  await app.close();
});

test('a late answer never shows one task, or one node, as another', async () => {
  // A minute is long enough for these tasks to be still running while the test looks at them. The
  // PHP task also has to outlast the next test, which expects it as the one card left.
  const slow = east.tasks.start('image-pull', { milliseconds: 60_000 });
  const quick = east.tasks.start('file-copy', { milliseconds: 60_000 });
  west.tasks.start('php-ext-install', { milliseconds: 60_000 });
  await app.visit('/tasks/queue');
  await app.choose('选择目标', '华东');

  await card('file-copy').click();
  await app.shows(quick);
  // Holds the details of the slow task while the operator looks at it and goes back. When they
  // arrive at last, the quick task is on show and must stay there.
  const lateTask = east.faults.hold(`/tasks/${slow}`);
  await card('image-pull').click();
  await card('file-copy').click();
  await app.shows(quick);
  await lateTask.release();
  await app.settled();
  expect(await page.getByText(slow).count()).toBe(0);

  // The same race for the list: a refresh of the first node is under way when the second one is
  // chosen.
  const late = east.faults.hold('/tasks');
  await app.button('刷新').click();
  await app.choose('选择目标', '华西');
  await card('php-ext-install').waitFor();
  await late.release();
  await app.settled();
  expect(await cards()).toEqual(['php-ext-install']);
  east.faults.clear();
});

test('cancelling, deleting and clearing reach the place that is shown, and a refusal says why', async () => {
  const doomed = west.tasks.start('container-create', { milliseconds: 60_000 });
  // Fails after one millisecond, which leaves a finished record that can be deleted.
  west.tasks.start('file-move', { milliseconds: 1, fails: '磁盘已满' });
  await app.visit('/tasks/queue');
  await app.choose('选择目标', '华西');

  await card('container-create').click();
  await app.button('取消任务').click();
  await app.button('确定').click();
  await app.shows('已发送取消指令');
  expect(west.tasks.get(doomed)?.status).toBe('cancelled');

  await app.button('刷新').click();
  await card('file-move').hover();
  await card('file-move').getByRole('button', { name: '删除任务记录' }).click();
  await app.button('确定').click();
  await app.shows('删除成功');
  await expect.poll(cards).not.toContain('file-move');

  // A refused clearing must show the node's own words and leave the records for the second
  // attempt.
  west.faults.set('/tasks', { refuse: '正在维护' });
  await app.button('清理').click();
  await app.button('确定').click();
  await app.shows('正在维护');
  west.faults.clear();
  await app.button('清理').click();
  await app.button('确定').click();
  // The one task is the cancelled container-create: file-move was deleted above, and
  // php-ext-install is still running and is kept.
  await app.shows('清理完成，共清除 1 个任务');
  await expect.poll(cards).toEqual(['php-ext-install']);
});

test('a command runs over SSH with an ordinary key file and is followed to its end', async () => {
  const server = await startSshd();
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-key-'));
  const keyFile = join(folder, 'id_ed25519');
  writeFileSync(keyFile, server.config.privateKey);
  try {
    await app.visit('/tasks/queue');
    await app.button('创建').click();
    await page.getByText('密钥', { exact: true }).click();
    await page.getByLabel('主机地址').fill(server.config.host);
    await page.getByLabel('端口').fill(String(server.config.port));
    await page.getByLabel('用户名').fill(server.config.username);
    await page.getByLabel('执行命令').fill('echo 远程应答; exit 3');
    // Pressed without a key file first, to see that the form asks for one. The fields keep their
    // values for the second press.
    await app.button('执行').click();
    await app.shows('请选择密钥文件');
    await page.locator('input[type=file]').setInputFiles(keyFile);
    await app.shows('id_ed25519');
    await app.button('执行').click();

    const monitor = page.getByRole('dialog', { name: '任务进度' });
    await monitor.getByText('命令执行失败（退出码: 3）：远程应答', { exact: true }).waitFor();
    await monitor.getByText(/^详细日志/).click();
    await monitor.getByText('--- 退出码: 3 ---').waitFor();
    await monitor.getByRole('button', { name: '关闭' }).click();
    expect(await cards()).toEqual(['ssh']);
    await app.shows('失败');
  } finally {
    await server.stop();
    rmSync(folder, { recursive: true });
  }
});

test('the log shown is that of the chosen day and place, whatever answers last', async () => {
  // Logged today, also when the console was started yesterday.
  await page.evaluate(() => api.nodeUpdate({ id: 1, field: 'remark', value: '华东' }));
  await app.visit('/logs/system');
  await app.shows('节点管理');
  await app.choose('选择日志来源', '华东');
  await app.shows('共 45 条');

  const late = east.faults.hold('/log');
  await app.choose('时间范围', '昨天');
  // The request for yesterday must have arrived before the faults are cleared. Otherwise it could
  // slip through unheld, and there would be no late answer to test.
  await late.reached;
  east.faults.clear();
  await app.choose('时间范围', '前天');
  await app.shows('共 35 条');
  await late.release();
  await app.settled();
  // The count has to be still 35 after yesterday's answer has come in.
  await app.shows('共 35 条');

  // A failed request must empty the list, or the 35 entries of the other node would pass for this
  // one's.
  west.faults.set('/log', { missing: true });
  await app.choose('选择日志来源', '华西');
  await app.shows('获取日志失败');
  await app.shows('共 0 条');
  west.faults.clear();
  await app.button('重试').click();
  await app.shows('共 35 条');
});
