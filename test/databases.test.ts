/*
 * Runs the MySQL, PostgreSQL and Redis pages against two fleet peers that both have the databases
 * installed, and checks the requests that arrive, the state of the peer and the credentials the
 * app stores. Nearly all actions go to node 1; node 2 is there to show that nothing crosses over.
 * The tests form one sequence on shared state: the database made early on is synced, used and
 * counted by later tests, and so is the changed superuser password. Faults are the exception,
 * being cleared after each test.
 */
import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, describe, expect, onTestFinished, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { says, startChatEndpoint } from './peers/chat-endpoint';
import { fleetOf } from './peers/fleet/in-application';
import { installDatabases } from './peers/fleet/install-databases';
import type { FleetPeer } from './peers/fleet/peer';

/**
 * The blank, the slash and the characters outside ASCII all have to be encoded before the name can
 * be part of a request path.
 */
const ODD_NAME = '旧 商城/v2';
const NEW_ROOT = 'New-r00t.pass';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;
let firstRoot: string;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  first = await fleet.startNode(1, { remark: '甲' });
  second = await fleet.startNode(2, { remark: '乙' });
  // Only the password of node 1 is kept: the requests sent there must carry it, and the last test
  // looks for it where it must not be.
  firstRoot = await installDatabases(page, 1, first);
  await installDatabases(page, 2, second);
});
// Runs after a failed test as well, so a fault it left set cannot spoil the next one.
afterEach(() => [first, second].forEach((node) => node.faults.clear()));
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * Goes by the exact title, not by text contained in the row, so that a name as short as '.' finds
 * its own row only.
 */
const row = (dbName: string) =>
  page.getByRole('row').filter({ has: page.getByTitle(dbName, { exact: true }) });
const openSettings = () => button(page.getByRole('main'), '设置').click();
/**
 * The newest matching request to node 1, or undefined if there was none. Polling callers rely on
 * that to wait for a request that is still to come.
 */
const bodyOf = (method: string, end: string) =>
  first.calls.findLast((call) => call.method === method && call.path.endsWith(end))?.body;
const stored = (serviceType: 'mysql' | 'postgres', containerName: string) =>
  page.evaluate(async (place) => (await api.serviceCredFindByContainer(place))?.password, {
    nodeId: 1,
    serviceType,
    containerName,
  });

async function close(dialog: Locator) {
  // The button has one of two names, depending on whether the dialog can leave a task running.
  // Waiting until the dialog is hidden keeps it from covering the next press.
  await dialog.getByRole('button', { name: /关闭|后台运行/ }).click();
  await dialog.waitFor({ state: 'hidden' });
}
async function taskEnds(status: 'completed' | 'failed') {
  // Must come before the poll. Until the new task exists, the newest one on the peer is an older
  // task, whose status might already match.
  await app.dialog('任务进度').waitFor();
  // Asks the peer, not the page, so it also works while a test holds back the page's own reads of
  // the tasks.
  await expect.poll(() => first.tasks.all().at(-1)?.status).toBe(status);
  await close(app.dialog('任务进度'));
}

describe.each([
  { name: 'MySQL', route: 'mysql', container: 'mysql8', port: 3306, superuser: 'mysql' },
  { name: 'PostgreSQL', route: 'postgres', container: 'pg18', port: 5432, superuser: 'postgres' },
] as const)('$name', ({ name, route, container, port, superuser }) => {
  const isMysql = name === 'MySQL';
  // A function, because this line runs while the tests are being collected, before beforeAll has
  // given `first` a value.
  const server = () => first.databaseServers.get(container);

  test('an instance that keeps crashing is stopped, then started, and becomes ready by itself', async () => {
    first.containers.get(container).state = 'restarting';
    // A start that never finishes keeps the page in its starting state for as long as the test
    // needs. Setting the time to 0 below then has to be noticed without any press.
    server().startMilliseconds = Infinity;
    await app.visit(`/database/${route}`);
    await app.shows(`${name} 容器未运行`);
    await app.button('停止').click();
    await app.button('启动').click();
    await app.shows(`${name} 服务启动中`);
    server().startMilliseconds = 0;
    for (const address of [`${container}:${port}`, `127.0.0.1:${port}`]) await app.shows(address);
  });

  test('a database is created and gets a new password; a refused form keeps what was typed', async () => {
    const create = app.dialog('新建数据库');
    await app.button('新建数据库').click();
    await create.getByLabel('数据库名').fill('shop ');
    // Ten characters long, so the length is fine and the blank alone is the reason for the
    // refusal.
    await create.getByPlaceholder('8-128位，不含空白').fill('with space');
    await button(create, '创建').click();
    await app.shows('8-128位且不含空白字符');
    await button(create, '随机生成').click();

    // Set after the form is valid, so that this refusal comes from the node. The next press sends
    // the same form without anything being typed again.
    first.faults.set('/dbmanage', { refuse: '磁盘已满' });
    await button(create, '创建').click();
    await app.shows('磁盘已满');
    first.faults.clear();
    await button(create, '创建').click();
    await row('shop').waitFor();
    // The blank after the name is gone and the user name follows the database name. The pattern
    // leaves out I, L, O, 0 and 1 in either case, which are easily confused. Only MySQL sends the
    // root password and a character set; for PostgreSQL, spreading false adds nothing.
    expect(bodyOf('POST', '/databases')).toEqual({
      dbName: 'shop',
      userName: 'shop',
      userPassword: expect.stringMatching(/^[A-HJKMNP-Za-hjkmnp-z2-9]{16}$/),
      ...(isMysql && { password: firstRoot, charset: 'utf8mb4', collate: 'utf8mb4_0900_ai_ci' }),
    });

    await button(row('shop'), '改密码').click();
    await app.dialog('修改数据库密码').getByLabel('新密码').fill('Changed:123');
    await app.button('确认修改').click();
    await app.dialog('修改数据库密码').waitFor({ state: 'hidden' });
    // Looks at the markup, not just the visible text, so a password that is merely hidden would be
    // found too.
    expect(await row('shop').innerHTML()).not.toContain('Changed:123');
    await button(row('shop'), '显示密码').click();
    await app.shows('Changed:123');
    expect(server().records[0]?.password).toBe('Changed:123');
  });

  test('a database with an odd name is synced in, backed up, restored and deleted', async () => {
    // Puts both databases on the server behind the back of the app, so that only a sync can make
    // them known.
    server().owners.set(ODD_NAME, '').set('.', 'postgres');
    await app.button('同步').click();
    await app.shows('同步完成：新增 2，保留 1，移除 0');
    // The database '.' belongs to postgres, which is the superuser on PostgreSQL and has a stored
    // password there. On MySQL that user is unknown, so the count is one higher.
    await app.shows(`${isMysql ? 2 : 1} 个数据库密码未知（由同步导入），请及时重置密码。`);
    await app.shows('Changed:123');
    await button(row('.'), '备份').click();
    // Encoding leaves a dot unchanged, and a path segment that is only a dot is dropped from a
    // URL, so this name cannot be addressed in a request.
    await app.shows('该数据库名无法在此操作');

    const backups = app.dialog(`数据库备份管理 - ${ODD_NAME}`);
    const section = (title: string) => backups.getByRole('region', { name: title });
    await button(row(ODD_NAME), '备份').click();
    await app.shows('暂无备份');
    // Placed straight into the import directory of the node after the empty list has been shown.
    // The page can learn of it only by reading again, which creating a backup brings about.
    writeFileSync(join(first.root, container, 'backup/import/a&b c.sql'), '-- dump');
    await button(backups, '创建备份').click();
    await app.button('确定创建').click();
    await taskEnds('completed');
    // Sooner than the read that follows every creation after five seconds.
    await button(section('系统备份'), '还原').waitFor({ timeout: 3000 });

    await button(section('上传备份'), '还原').click();
    await app.button('确定还原').click();
    await taskEnds('completed');
    // In the body the file name stays as it is, with its ampersand and blank. The source tells an
    // uploaded file from a backup made by the system.
    expect(bodyOf('POST', '/restore')).toEqual({ fileName: 'a&b c.sql', source: 'import' });
    await button(section('上传备份'), '删除').click();
    await app.button('确认删除').click();
    await section('上传备份').getByText('暂无上传文件').waitFor();
    await close(backups);

    await button(row(ODD_NAME), '删除').click();
    await app.shows(`数据库「${ODD_NAME}」及其关联用户「-」将被永久删除，数据无法恢复。`);
    await button(app.dialog('删除数据库'), '确认删除').click();
    await row(ODD_NAME).waitFor({ state: 'detached' });
    // A Map keeps the order of insertion, so what remains is shop, then the dot.
    expect([...server().owners.keys()]).toEqual(['shop', '.']);
    expect(bodyOf('DELETE', encodeURIComponent(ODD_NAME))).toMatchObject({ dropUser: true });
  });

  test("a preset is applied, the superuser's password reset, and work goes on", async () => {
    const settings = app.dialog(`${name} 设置`);
    await openSettings();
    await app.shows('自定义');
    await app.choose('选择方案', '2-4 GB');
    // Shown after a preset is chosen and before it is applied.
    await app.shows('1024 MB');
    await button(settings, '应用方案').click();
    await app.shows(isMysql ? '已应用方案：2-4 GB' : '已保存方案：2-4 GB');
    await settings.getByText('当前方案：2-4 GB').waitFor();

    await settings.getByLabel('新密码').fill(` ${NEW_ROOT} `);
    await button(settings, '确认修改').click();
    // For MySQL the reset runs as a task, and the next status request must already carry the new
    // password. PostgreSQL brings up no task to follow here.
    if (isMysql) {
      await taskEnds('completed');
      await expect.poll(() => bodyOf('POST', '/status')).toEqual({ password: NEW_ROOT });
    }
    await expect.poll(() => stored(superuser, container)).toBe(NEW_ROOT);
    // The store and the server have to agree. If only one of them had changed, the app could no
    // longer log in.
    expect(server().superuserPassword).toBe(NEW_ROOT);
    await close(settings);
    // A sync after the reset shows that the new password works. It keeps two databases, shop and
    // the dot.
    await app.button('同步').click();
    await app.shows('同步完成：新增 0，保留 2，移除 0');
  });

  test('the settings wait until the state of the server is known', async () => {
    const settings = app.dialog(`${name} 设置`);
    // With `cut`, the held request is broken off when it is released instead of being answered.
    const reads = first.faults.hold(`/containers/${container}/inspect`, { cut: true });
    await app.visit(`/database/${route}`);
    await openSettings();
    await settings.waitFor();
    // count() does not wait, so the dialog has to be open first; otherwise a missing button would
    // prove nothing.
    expect(await button(settings, '确认修改').count()).toBe(0);
    await reads.release();
    await button(settings, '重试').waitFor();
    // Has to come before the retry, which would meet the same fault again.
    first.faults.clear();
    await button(settings, '重试').click();
    await settings.getByText('当前方案：2-4 GB').waitFor();
    await close(settings);
  });
});

test('each page hands its state to the assistant, without a password', async () => {
  const endpoint = await startChatEndpoint();
  // Registered right after the start, so the endpoint is stopped even if an expectation below
  // fails.
  onTestFinished(() => endpoint.stop());
  await page.evaluate(
    (config) => api.credentialCreate({ name: '模型', type: 'ai-openai', config }),
    endpoint.config,
  );
  for (const [route, address] of [
    ['mysql', 'mysql8:3306'],
    ['postgres', 'pg18:5432'],
    ['redis', 'redis:6379'],
  ] as const) {
    await app.visit(`/database/${route}`);
    await app.shows(address);
    await app.button('问 AI').click();
    // Set before the question is sent, so that the reply is ready when the request comes in.
    endpoint.answer(says(`已看过 ${route}`));
    await page.getByPlaceholder('输入消息').fill('怎么连接？');
    await app.button('发送').click();
    await app.shows(`已看过 ${route}`);
    expect(endpoint.calls.at(-1)!.body.messages.at(-1)!.content).toContain(`容器名连接：${address}`);
    await app.button('关闭 AI 助手').click();
  }
  // Covers the full body of each request to the endpoint, so a password in an earlier message
  // would be found as well as one in the last.
  for (const password of [NEW_ROOT, 'Changed:123'])
    expect(JSON.stringify(endpoint.calls.map(({ body }) => body))).not.toContain(password);
});

test('root resets that fail, also after the page is gone, leave the working password stored', async () => {
  await app.visit('/database/mysql');
  await app.shows('mysql8:3306');
  await openSettings();
  await app.shows('自动刷新');
  // Keeps the page from learning how its task ended. That the task failed is seen on the peer.
  const reads = first.faults.hold('/tasks');
  await app.dialog('MySQL 设置').getByLabel('新密码').fill('fail-to-apply');
  await app.button('确认修改').click();
  await taskEnds('failed');
  await app.visit('/database/postgres');
  await app.shows('pg18:5432');
  // As long as the outcome is unknown, the new password stays stored although the server has
  // refused it.
  expect(await stored('mysql', 'mysql8')).toBe('fail-to-apply');

  await app.visit('/database/mysql');
  await app.shows('root 密码不正确');
  await openSettings();
  await app.dialog('MySQL 设置').getByLabel('新密码').fill('fail-to-apply-again');
  await app.button('确认修改').click();
  await taskEnds('failed');
  // The stored password is the failed one by now, so the last working one must have been kept
  // apart from it, even across the change of page.
  expect(bodyOf('POST', '/reset-root')).toMatchObject({ oldPassword: NEW_ROOT });

  // Only now can the page read the tasks, find the failure and put the working password back.
  await reads.release();
  await app.shows('root 密码重置未完成，已恢复原密码');
  expect(await stored('mysql', 'mysql8')).toBe(NEW_ROOT);
  await close(app.dialog('MySQL 设置'));
});

test('a failure is shown as one, and a late reply stays with its node', async () => {
  // A failed probe has to be shown as a failure with a way to retry, not as a server without
  // databases.
  first.faults.set('/dbmanage', { missing: true });
  await app.visit('/database/mysql');
  await page.locator('.failed', { hasText: '探测失败' }).waitFor();
  first.faults.clear();
  await app.button('重试').click();
  await row('shop').waitFor();

  const late = first.faults.hold('/dbmanage/mysql/mysql8/databases');
  await app.button('刷新').click();
  // The request for node 1 must be under way before the change to node 2, whose list is empty. Any
  // shop row after that would come from the late reply.
  await late.reached;
  await app.pickNode('乙');
  await app.shows('暂无数据库，点击右上角「新建数据库」');
  await late.release();
  await app.settled();
  expect(await row('shop').count()).toBe(0);
});

describe('Redis', () => {
  const card = (name: string) => page.getByRole('group', { name, exact: true });

  test('a password is set, takes effect at the restart, and is removed', async () => {
    await app.visit('/database/redis');
    await app.shows('redis:6379');
    // The test before this one ended on the other node, so node 1 is chosen explicitly.
    await app.pickNode('甲');
    await card('密码管理').getByLabel('新密码').fill('Redis-secret');
    await app.button('设置密码').click();
    await app.shows('待重启生效');
    // Emptying the data is not offered while the new password still waits for the restart.
    expect(await app.button('清空所有数据').count()).toBe(0);
    await app.button('重启 Redis').click();
    await app.button('确认重启').click();
    await app.shows('正常');
    expect(await page.content()).not.toContain('Redis-secret');

    await app.button('清空所有数据').click();
    await app.button('确认清空').click();
    await app.shows('1.02M / 峰值 52.07M');
    await app.button('取消密码').click();
    await app.shows('未设置密码');
  });

  test('persistence and memory send only what changed', async () => {
    const saved = async (title: string) => {
      await button(card(title), '保存配置').click();
      // A button that is still loading is excluded, so the wait cannot end before the save has.
      // Reading the request body right after it is then sound.
      await card(title).locator('button.is-disabled:not(.is-loading)').waitFor();
      return bodyOf('POST', '/config');
    };
    await app.choose('RDB 快照策略', '禁用 RDB');
    // toEqual also fails on extra keys, so settings that were not touched must be left out.
    expect(await saved('持久化配置')).toEqual({ save: '' });
    await card('持久化配置').getByText('禁用 RDB').waitFor();

    await page.getByText('指定大小').click();
    await page.getByLabel('最大内存（MB）').fill('512');
    await app.choose('内存淘汰策略', '淘汰使用频率最低');
    // The field is in megabytes and the request in bytes: 512 × 1024 × 1024 = 536870912, sent as a
    // string.
    expect(await saved('内存配置')).toEqual({ maxmemory: '536870912', 'maxmemory-policy': 'allkeys-lfu' });
  });

  test('a restart whose start fails shows the stopped server, and a node that breaks off is no missing Redis', async () => {
    // Only the start is refused. The stop before it goes through, so the server really is down
    // afterwards.
    first.faults.set('/containers/redis/start', { refuse: '端口已被占用' });
    await app.button('重启').click();
    await app.shows('端口已被占用');
    await app.shows('未运行');

    // Ties the failure to no single route, as when the whole node breaks off. The page must then
    // blame the connection and not say that Redis is absent.
    first.faults.set('/', { cut: true });
    await app.button('刷新').click();
    await page.locator('.failed', { hasText: '请求节点 1 失败' }).waitFor();
    first.faults.clear();
    // Now the node answers and the container is truly gone, which is the one case in which the
    // page may point to the store.
    first.containers.remove('redis');
    await app.button('重试').click();
    await app.shows('该节点尚未安装 Redis，请前往应用商店安装');
  });
});

test('no password has reached the other node or the log', () => {
  // Has to stay last, since it searches all that the tests before it have sent to node 2 and all
  // that the app has logged.
  const seen = JSON.stringify([second.calls, app.log()]);
  for (const password of [firstRoot, NEW_ROOT, 'fail-to-apply', 'Changed:123', 'Redis-secret'])
    expect(seen).not.toContain(password);
});
