/*
 * Tests the page of scheduled backups against two nodes that the tests play themselves, east as
 * node 1 and west as node 2. Requests go from the page to a node, which records them in calls and
 * can be told through faults to refuse, fail or hold an answer. The tests build on each other: the
 * first configures S3 on east, the second creates the pg18 schedule, the third switches it, and
 * the last disables S3 and deletes the schedule. They must therefore run in this order.
 */
import type { Page } from 'playwright-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import { installDatabases } from './peers/fleet/install-databases';
import { installSchedules } from './peers/fleet/install-schedules';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let east: FleetPeer;
let west: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  east = await fleet.startNode(1, { remark: '华东' });
  west = await fleet.startNode(2, { remark: '华西' });
  await installDatabases(page, 1, east);
  await installDatabases(page, 2, west);
  await installSchedules(page, 2);
  // Gives the container pg18 one database, app, which the schedule test chooses.
  east.answer('GET /dbmanage/pg/pg18/databases', () => good([{ dbName: 'app' }]));
  const s3 = { endpoint: 'https://s3.example.com', accessKeyId: 'key', secretAccessKey: 'hush', bucket: 'b' };
  await page.evaluate(
    (config) => api.credentialCreate({ name: '冷备', type: 's3', config }),
    JSON.stringify(s3),
  );
  // Opened last, once the nodes and the credential exist.
  await app.visit('/system/backup');
});
// A fault that a failed test left behind would otherwise upset the next one.
beforeEach(() => [east, west].forEach(({ faults }) => faults.clear()));
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const rows = () => page.locator('.el-table__row');
/**
 * Looks at the method alone, whatever the path, and calls from earlier tests remain. Wait for the
 * effect of an action first, or an older request may be returned.
 */
const lastSent = (node: FleetPeer, method: string) => node.calls.findLast((call) => call.method === method);
const closed = () => expect.poll(() => page.getByRole('dialog').count()).toBe(0);
const pick = (text: string) => page.getByRole('dialog').getByText(text, { exact: true }).click();
/**
 * Yields the attribute's text, so compare it with 'true' or 'false' in quotes.
 */
const isOn = (name: string) => page.getByRole('switch', { name }).getAttribute('aria-checked');
const flip = (text: string) => rows().filter({ hasText: text }).locator('.el-switch').click();

test('an S3 credential is handed over, and a refusal keeps the choice', async () => {
  await app.shows('暂无定时备份任务');
  await app.button('创建备份任务').first().click();
  // A backup to S3 alone can't be chosen while the node has no S3 configuration.
  expect(await page.getByRole('radio', { name: '仅 S3' }).isDisabled()).toBe(true);
  await app.button('取消').click();
  await closed();

  await app.button('S3 : 未配置').click();
  await app.button('提交到被控').click();
  await app.shows('请选择 S3 凭证');
  await app.choose('S3凭证', '冷备 (ID:1)');
  east.faults.set('/backup/s3', { missing: true });
  await app.button('提交到被控').click();
  await app.shows('更新 S3 配置失败: 更新失败');
  east.faults.clear();
  // Submitted again without choosing again: this works only if the failed attempt kept the
  // credential.
  await app.button('提交到被控').click();
  await app.shows('配置时间');
  await app.shows('请选择主控托管的 S3 凭证');
  await app.button('取消').click();
  await closed();
  await app.shows('S3 : 已配置');
});

test('a database schedule is created and edited', async () => {
  await app.button('创建备份任务').first().click();
  await pick('数据库备份');
  await app.choose('目标容器', 'pg18 (running)');
  await app.choose('数据库名', 'app');

  // No database of one container is offered for another.
  east.faults.set('/dbmanage/mysql', { refuse: '容器未运行' });
  // The database app was chosen for pg18 and must be dropped with it. As the list for mysql8 is
  // refused, nothing takes its place, and creating has to stop at the missing database.
  await app.choose('目标容器', 'mysql8');
  await app.button('创建').click();
  await page.locator('.el-form-item__error', { hasText: '请选择数据库' }).waitFor();
  // Counts hidden options too, since a closed list can keep its entries in the page.
  expect(await page.getByRole('option', { name: 'app', includeHidden: true }).count()).toBe(0);

  await app.choose('目标容器', 'pg18');
  await app.choose('数据库名', 'app');
  await app.button('创建').click();
  await app.shows('请至少选择一个执行时间点');
  // The preset selects 9, 12, 18 and 22. Clicking 0 adds it and clicking 12 takes it out again,
  // which leaves 0,9,18,22 in ascending order although 0 came last.
  await app.button('工作时段').click();
  await app.button('0').click();
  await app.button('12').click();
  await pick('本地 + S3');
  await page.getByLabel('S3 保留').fill('7');
  await page.getByLabel('本地保留').fill('9');
  // An emptied field falls back to 3, as local_keep below shows, and not to the 9 typed before.
  await page.getByLabel('本地保留').fill('');
  east.faults.set('/backup/schedules', { refuse: '正在维护' });
  await app.button('创建').click();
  await app.shows('正在维护');
  east.faults.clear();
  // Nothing is filled in again, so the refusal must have left the dialog open with its values.
  await app.button('创建').click();
  await closed();
  const fields = {
    target_type: 'database',
    container_name: 'pg18',
    db_name: 'app',
    hours: '0,9,18,22',
    backup_mode: 'both',
    local_keep: 3,
    s3_keep: 7,
    enabled: true,
  };
  expect(lastSent(east, 'POST')!.body).toEqual(fields);
  await app.shows('0:00, 9:00, 18:00, 22:00');

  await app.button('编辑').click();
  await pick('仅 S3');
  await app.button('保存').click();
  await app.shows('S3 7');
  // Editing sends the whole schedule again with just the mode changed, to the path that ends in
  // its number.
  expect(lastSent(east, 'PUT')).toMatchObject({
    path: '/backup/schedules/1',
    body: { ...fields, backup_mode: 's3' },
  });
  await closed();
});

test('a switch moves only on success, and only on its own node', async () => {
  east.faults.set('/backup/schedules', { missing: true });
  await flip('pg18');
  await app.shows('切换失败');
  // The switch may not run ahead of the node's answer and stay wrong after a failure.
  expect(await isOn('pg18')).toBe('true');

  // Holds east's answer until west is shown. Arriving late, it must not touch the switch of west's
  // redis schedule.
  const late = east.faults.hold('/backup/schedules');
  await flip('pg18');
  await app.pickNode('华西');
  await app.shows('redis');
  await late.release();
  // Gives the late answer time to take effect; checked sooner, the next line would pass without
  // proving anything.
  await app.settled();
  expect(await isOn('redis')).toBe('true');
  await flip('redis');
  await expect.poll(() => isOn('redis')).toBe('false');
  // The switch sends this one field, unlike the edit dialog.
  expect(lastSent(west, 'PUT')!.body).toEqual({ enabled: false });
});

test("one node's S3 status is never shown for another", async () => {
  await app.pickNode('华东');
  // Loads east's configured state first, so that there is something that could wrongly be carried
  // over.
  await app.button('S3 : 已配置').click();
  await app.button('禁用').waitFor();
  await app.button('取消').click();
  await closed();

  // With west's status still on its way, the dialog must not offer to disable what is known only
  // of east.
  const late = west.faults.hold('/backup/s3');
  await app.pickNode('华西');
  await app.button('S3 配置').click();
  await app.button('提交到被控').waitFor();
  expect(await app.button('禁用').count()).toBe(0);
  await late.release();
  await app.button('取消').click();
  await closed();
});

test('S3 is disabled with a warning about its schedules, and a schedule is deleted', async () => {
  await app.pickNode('华东');
  await app.button('S3 配置').click();
  await app.button('禁用').click();
  await app.button('确定禁用').click();
  // The one schedule counted is pg18, which the second test changed to S3 only.
  await app.shows('仍有 1 个定时备份任务为 S3 模式，云端上传将持续失败（本地按保留份数暂存）');
  await app.shows('S3 : 未配置');
  // Looks inside the named dialog, as another one may have a button with the same label.
  await button(app.dialog('S3 存储配置'), '取消').click();

  await app.button('删除').click();
  await app.shows('确定删除该定时备份任务吗？（数据库: pg18/app）');
  await app.button('确定').click();
  await app.shows('暂无定时备份任务');

  // This fault covers both requests of the refresh, and each failure has to be reported by its own
  // message.
  east.faults.set('/', { missing: true });
  await app.button('刷新节点列表').click();
  await app.shows('加载定时备份任务失败: 查询失败');
  await app.shows('获取 S3 状态失败: 查询失败');
});
