/*
 * Tests the pages for language environments, from creating a container to publishing it, against
 * two simulated nodes. Each node has a container engine, a task list, a record of calls and a
 * folder on disk, so a test can act on the page and then look at what reached the node. Containers
 * stay for later tests, which is why each test uses names of its own, and the first test needs the
 * node to be empty. The helpers for tasks, files and recorded calls look at the first node only.
 */
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import type { ContainerSettings } from './peers/fleet/container-engine';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { KEEP_ALIVE_COMMAND, MANAGED_COMMAND } from './peers/fleet/runtime-common';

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
});
// A test that fails halfway would otherwise pass its faults on to the next.
afterEach(() => [first, second].forEach((node) => node.faults.clear()));
afterAll(async () => {
  // The fleet was made from the application's page, so it is stopped while that page still exists.
  await fleet.stop();
  await app.close();
});

const card = (name: string) => page.getByRole('article', { name, exact: true });
const drawer = () => page.locator('.el-drawer:visible');
const section = (title: string) => drawer().getByRole('group', { name: title, exact: true });
/**
 * Playwright's `waitFor` is strict, so this also fails when the text appears twice in the given
 * place.
 */
const holds = (place: Locator, text: string) => place.getByText(text, { exact: true }).waitFor();
const openTab = (name: string) => drawer().getByRole('tab', { name }).click();
/**
 * Calls without a body are passed over, so reading the same path after a save does not hide what
 * was saved. Gives undefined if nothing was sent.
 */
const lastBody = (path: string) => first.calls.findLast((call) => call.path === path && call.body)?.body;
const fileOf = (path: string) => readFileSync(join(first.root, path), 'utf8');

/**
 * Puts a container straight into the node's engine, without using the page. The given settings
 * come last and replace the defaults as a whole, so passing `labels` would also drop the kind.
 */
const run = (node: FleetPeer, kind: string, name: string, settings: Partial<ContainerSettings> = {}) =>
  node.containers.run({
    name,
    image: `${kind}:1`,
    cmd: MANAGED_COMMAND,
    labels: { 'kvr.kind': kind },
    ...settings,
  });

/**
 * Writes into the node's folder directly, so the page learns of the file only when it next reads
 * from the node.
 */
function upload(path: string, content: string) {
  mkdirSync(dirname(join(first.root, path)), { recursive: true });
  writeFileSync(join(first.root, path), content);
}

/**
 * The button that opens the drawer has different names: 编辑 for a managed container, 详情 for one not
 * yet initialised, 管理 for an executable.
 */
async function openDrawer(kind: string, name: string, tab: string, label = '编辑') {
  await app.visit(`/env/${kind}`);
  await button(card(name), label).click();
  await openTab(tab);
}

async function closeDrawer() {
  await drawer().getByRole('button', { name: '关闭' }).click();
  await drawer().waitFor({ state: 'detached' });
}

async function agree(answer = '确定') {
  const question = page.locator('.el-message-box');
  await button(question, answer).click();
  // Until the old question is gone, the next call could press its button instead of the new one's.
  await question.waitFor({ state: 'detached' });
}

async function finishTask() {
  const monitor = app.dialog('任务进度');
  await monitor.waitFor();
  // Asks the node, not the page, whether its newest task has ended. The monitor may not have heard
  // of it yet, so either name of its closing button is accepted below.
  await expect.poll(() => first.tasks.all().at(-1)!.status).toBe('completed');
  await monitor.getByRole('button', { name: /后台运行|关闭/ }).click();
  await monitor.waitFor({ state: 'hidden' });
}

async function runTask(trigger: Locator, answer?: string) {
  await trigger.click();
  await agree(answer);
  await finishTask();
}

/** The same until the monitor shows the end: pages then read once, and no second time when a background task has ended. */
async function followTask(trigger: Locator) {
  await trigger.click();
  await agree();
  await app.closeMonitor({ whenDone: true });
}

async function addVariable(key: string, value: string) {
  await button(section('环境变量'), '添加').click();
  // A new row is added at the end, so the last fields are the ones just created.
  await section('环境变量').getByPlaceholder('KEY').last().fill(key);
  await section('环境变量').getByPlaceholder('value').last().fill(value);
}

async function save(title: string, toast: string) {
  await button(section(title), '保存').click();
  await app.shows(toast);
}

async function install(names: string) {
  await section('安装依赖').getByRole('textbox').fill(names);
  // Enter starts the installation without a question, so there is nothing to agree to here.
  await page.keyboard.press('Enter');
  await finishTask();
}

/** The container of a template has a port that its next start would change. */
async function publish(kind: string, name: string, domain: string) {
  await button(card(name), '建站').click();
  const site = app.dialog('一键建站（反向代理）');
  await button(site, '固定端口').click();
  await app.shows('已填入固定的主机端口，更新应用后生效');
  // The pinned port counts only after the container has been created anew with it.
  await followTask(app.button('更新应用'));
  await app.visit(`/env/${kind}`);

  await button(card(name), '建站').click();
  await site.getByRole('textbox', { name: '站点域名' }).fill(domain);
  await button(site, '创建').click();
  await site.waitFor({ state: 'hidden' });
  const { backend } = lastBody('/caddy/sites') as { backend: { port: number } };

  await button(card(name), '停止').click();
  await button(card(name), '启动').click();
  // The site goes on sending requests to the port it was given, so the container must come back on
  // that same port after a stop and a start.
  await card(name).getByText(`127.0.0.1:${backend.port}->`).waitFor();
}

test('a Node.js environment is created, initialised, given packages and a start command, and published', async () => {
  await app.visit('/env/nodejs');
  await app.shows('暂无 Node.js 环境容器');
  await app.button('创建').click();
  await app.shows('应用配置已加载');
  await followTask(app.button('安装应用'));
  // The form chose the name. This test is the first, so the node has just this one container.
  const { name } = first.containers.all()[0]!.settings;

  await app.visit('/env/nodejs');
  await holds(card(name), '待初始化');
  expect(await button(card(name), '建站').count()).toBe(0);
  await button(card(name), '详情').click();
  await button(drawer(), '初始化项目').waitFor();
  expect(await drawer().locator('.el-tabs__item.is-disabled').allTextContents()).toEqual([
    '运行配置',
    '项目管理',
  ]);
  // Drops the earlier calls, so the count below covers the initialisation alone and shows that the
  // list of containers was read only once for it.
  first.calls.length = 0;
  await followTask(button(drawer(), '初始化项目'));
  await button(drawer(), '重启容器').waitFor();
  await holds(card(name), '已托管');
  expect(first.calls.filter(({ path }) => path === '/containers')).toHaveLength(1);

  await openTab('项目管理');
  await holds(drawer(), '尚无 package.json，请先初始化');
  await app.choose('选择镜像源', '国内镜像');
  await runTask(button(drawer(), '初始化 package.json'));
  await save('npm 镜像源', 'npm 源已设置');
  expect(fileOf(`${name}/kvr/npm-registry`)).toBe('https://mirror.example.com/registry');
  await section('安装依赖').getByText('dev').click();
  // Names may also be separated by a full-width space, as Chinese input methods produce it.
  await install(' vitest\u3000eslint ');
  // The dev choice applied to the installation before; express is expected under prod without
  // changing it back.
  await install('express');
  const rows = section('依赖列表').getByRole('rowgroup').getByRole('row');
  await runTask(button(rows.filter({ hasText: 'eslint' }), '卸载'), '卸载');
  await expect
    .poll(() => rows.allTextContents())
    .toEqual([expect.stringMatching(/express.*prod/), expect.stringMatching(/vitest.*dev/)]);

  await openTab('运行配置');
  await app.choose('从 package.json scripts 快速选择...', 'start（node index.js）');
  await save('启动命令', '启动命令已保存，重启容器后生效');
  expect(fileOf(`${name}/kvr/start.sh`)).toBe('npm run start\n');
  // A name may not begin with a digit. Once corrected, the spaces around the name are dropped,
  // those in the value are kept, and the empty second row is not sent.
  await addVariable('1PORT', ' 3000 ');
  await button(section('环境变量'), '添加').click();
  await save('环境变量', '变量名不合法: 1PORT');
  await section('环境变量').getByPlaceholder('KEY').first().fill(' PORT ');
  await save('环境变量', '环境变量已保存，重启容器后生效');
  expect(lastBody(`/nodejs/${name}/env`)).toEqual({ env: [{ key: 'PORT', value: ' 3000 ' }] });

  await openTab('概览');
  await button(drawer(), '重启容器').click();
  await app.shows('容器已重启');
  await closeDrawer();

  await publish('nodejs', name, 'node.example.com');
  await button(card(name), '文件管理').click();
  await app.shows('package.json');
});

test('the card and the drawer agree after an initialisation in the background and after a restart', async () => {
  run(first, 'nodejs', 'api', { cmd: KEEP_ALIVE_COMMAND });
  await openDrawer('nodejs', 'api', '概览', '详情');
  // With tasks paused, the initialisation is sure to be unfinished when its monitor is closed, so
  // it can only end in the background.
  first.tasks.pause();
  await button(drawer(), '初始化项目').click();
  await agree();
  await app.dialog('任务进度').waitFor();
  await page.keyboard.press('Escape');
  await app.dialog('任务进度').waitFor({ state: 'hidden' });
  await app.settled();
  first.tasks.resume();
  await holds(card('api'), '已托管');
  await button(drawer(), '重启容器').waitFor();
  await closeDrawer();

  await button(card('api'), '停止').click();
  await button(card('api'), '启动').waitFor();
  await button(card('api'), '编辑').click();
  // The container was stopped from its card, so this restart starts it, and the card has to offer
  // stopping again.
  await button(drawer(), '重启容器').click();
  await holds(section('基本信息'), '运行中');
  await button(card('api'), '停止').waitFor();
});

test('Bun and Python get their mirrors and packages', async () => {
  // Runs a command of its own, neither managed nor idle, which is the case for which the card
  // offers to switch.
  run(first, 'bun', 'bun-app', { cmd: ['bun', 'index.ts'] });
  await app.visit('/env/bun');
  await runTask(button(card('bun-app'), '切换托管'));
  await button(card('bun-app'), '编辑').click();
  await openTab('项目管理');
  await runTask(button(drawer(), '初始化 package.json'));
  await install('hono');
  await runTask(button(section('依赖列表'), '卸载'), '卸载');
  expect(lastBody('/bun/bun-app/uninstall')).toEqual({ packages: ['hono'] });
  await drawer().getByPlaceholder('或输入自定义 registry 地址').fill(' https://own.example.com ');
  await save('registry 镜像源', 'registry 源已设置');

  run(first, 'python', 'py-app');
  await openDrawer('python', 'py-app', '依赖管理');
  await holds(drawer(), '容器内尚未安装任何依赖');
  // With no package named, this installs from requirements.txt, which does not exist yet.
  await button(drawer(), '安装').click();
  await app.shows('requirements.txt 不存在，请先创建清单或填写要安装的包名');
  await button(drawer(), '点击创建').click();
  await drawer().getByText('清单为空').waitFor();
  await app.choose('选择镜像源', '国内镜像');
  await save('pip 镜像源', 'pip 镜像源已设置');
  await install('flask==2.3.0 requests');
  expect(lastBody('/python/py-app/pip/install')).toEqual({ packages: ['flask==2.3.0', 'requests'] });
  // Two packages were installed; removing the last leaves flask, which the updated list must then
  // contain.
  await runTask(button(section('已安装包'), '卸载').last(), '卸载');
  await runTask(button(drawer(), '更新清单'));
  await holds(section('依赖清单（requirements.txt）'), 'flask==2.3.0');
});

test('a Go project gets its module and is built, and the warning goes once it is started', async () => {
  run(first, 'go', 'go-app');
  await openDrawer('go', 'go-app', 'Go 项目');
  await holds(drawer(), '无编译产物');
  await app.choose('选择镜像源', '国内镜像');
  await save('GOPROXY 镜像源', 'GOPROXY 已设置');
  const moduleName = drawer().getByRole('textbox', { name: '模块名' });
  expect(await moduleName.inputValue()).toBe('app');
  await moduleName.fill(' ');
  await moduleName.press('Enter');
  await app.shows('模块名不能为空');
  await moduleName.fill(' example.com/shop ');
  await runTask(button(drawer(), '初始化'));
  // The spaces around the module name are gone in the file.
  expect(fileOf('go-app/app/go.mod')).toBe('module example.com/shop\n');
  await runTask(button(drawer(), '执行 go mod tidy'));
  await runTask(button(drawer(), '重新编译'));
  await drawer().getByText('编译产物已就绪').waitFor();

  await openTab('运行配置');
  await section('编译命令').getByRole('textbox').fill(' \n');
  await save('编译命令', '编译命令不能为空');
  await section('编译命令').getByRole('textbox').fill('make\n');
  await save('编译命令', '编译命令已保存，点击"重新编译"即可执行');
  await button(drawer(), '运行业务程序').click();
  await button(section('启动命令'), '保存').click();
  // No message is awaited after this save, so the file is polled until the node has written it.
  await expect.poll(() => fileOf('go-app/kvr/start.sh')).toBe('exec /app/bin/app\n');
  await openTab('Go 项目');
  await holds(drawer(), '已有编译产物');
  // The hint that the build is ready asks for a start command; with the command saved, only the
  // plain state may remain.
  expect(await drawer().textContent()).not.toContain('编译产物已就绪');
});

test('a JAR is given its JVM settings, applied and looked into', async () => {
  run(first, 'java', 'shop');
  await openDrawer('java', 'shop', '概览');
  // Applying is refused as long as the folder holds no app.jar.
  await button(drawer(), '生效').click();
  await app.shows('请先通过文件管理上传 JAR 并命名为 app.jar');

  upload('shop/app/app.jar', 'PK');
  await openTab('运行配置');
  await holds(section('部署文件'), '待生效');
  await drawer().getByRole('slider').press('ArrowRight');
  const timezone = drawer().getByRole('combobox', { name: '时区' });
  // Typed in lower case, the zone is found all the same and sent in its proper spelling.
  await timezone.fill('europe/berlin');
  await timezone.press('Enter');
  // Unknown names, one chosen and one given up, leave it as it is.
  await timezone.fill('Tok');
  await timezone.press('Enter');
  await timezone.fill('Lon');
  // The semicolon could end the command in a shell, and is among the characters refused.
  await drawer().getByLabel('追加参数').fill('-Xss1m;');
  await save('JVM 配置', '追加参数含有不允许的字符');
  await drawer().getByLabel('追加参数').fill('-Xss1m');
  await save('JVM 配置', 'JVM 配置已保存，重启容器后生效');
  expect(lastBody('/java/shop/jvm')).toEqual({
    memPercent: 75,
    timezone: 'Europe/Berlin',
    extraOpts: '-Xss1m',
  });

  await openTab('概览');
  await button(drawer(), '刷新').click();
  await holds(section('基本信息'), '待生效');
  await runTask(button(drawer(), '生效'));
  await button(drawer(), '线程 Dump').click();
  await app.dialog('线程 Dump').getByText('Full thread dump').waitFor();
  await page.keyboard.press('Escape');

  const late = first.faults.hold('/java/shop/jmap');
  // The reply comes after the drawer has closed, and must not open a dialog over the page.
  await button(drawer(), '堆对象统计').click();
  await closeDrawer();
  await late.release();
  await app.settled();
  expect(await page.getByText('#instances').count()).toBe(0);
});

test('a new variable for an executable changes nothing else of its container', async () => {
  // The settings are ones that are easily lost when a container is created anew: a value with a
  // line break, a port left open, a volume, a retry count and a memory limit. The request must
  // repeat them unchanged.
  const { settings } = run(first, 'binary', 'tool', {
    cmd: ['sh', '-c', 'cd /app && ./server'],
    env: ['CERT=line 1\nline 2'],
    ports: { '8080': [{ hostIp: '127.0.0.1', hostPort: '' }] },
    volumes: ['/app'],
    restartPolicy: { name: 'on-failure', maximumRetryCount: 3 },
    memory: 2 ** 28,
  });
  await openDrawer('binary', 'tool', '运行配置', '管理');
  // Only the first equals sign separates the name from the value, so MODE has to arrive as a=b.
  await addVariable('MODE', 'a=b');
  await runTask(button(drawer(), '保存并重建容器'), '保存并重建');
  expect(lastBody('/containers/create')).toEqual({
    ...settings,
    env: [...settings.env, 'MODE=a=b'],
    update: true,
  });
  // What was typed is now what the container has, so there is nothing left to save.
  expect(await button(drawer(), '保存并重建容器').isDisabled()).toBe(true);

  await button(drawer(), '保活模式').click();
  await runTask(button(drawer(), '保存并重建容器'), '保存并重建');
  await openTab('概览');
  await holds(section('基本信息'), 'tail -f /dev/null');
  await holds(card('tool'), 'tail -f /dev/null');
});

test('a re-creation that fails in the background can be tried again', async () => {
  run(first, 'binary', 'worker', { env: [] });
  await openDrawer('binary', 'worker', '运行配置', '管理');
  await addVariable('MODE', 'a');
  const save = button(drawer(), '保存并重建容器');
  first.tasks.pause();
  await save.click();
  await agree('保存并重建');
  await app.closeMonitor();
  // The task is marked as failed while paused and closed on the page, so the page hears of the
  // failure only after resuming.
  first.tasks.all().at(-1)!.status = 'failed';
  first.tasks.resume();
  await app.shows('容器 worker 重建未完成');
  await runTask(save, '保存并重建');
  // The variable was still in the form after the failure, as it was not typed again.
  expect(first.containers.get('worker').settings.env).toContain('MODE=a');
});

test('a PHP environment is created, given its owner, a preset, extensions and a document root, and published', async () => {
  await app.visit('/env/php');
  await app.button('创建').click();
  await app.shows('应用配置已加载');
  await runTask(app.button('安装应用'));
  // Earlier tests have left containers on this node, so the one just created is the last.
  const { name } = first.containers.all().at(-1)!.settings;

  await openDrawer('php', name, '概览');
  await holds(section('目录权限'), 'root:root');
  first.calls.length = 0;
  await runTask(button(drawer(), '修复权限'));
  await holds(section('目录权限'), '正常');
  // The repair must refresh the owner alone, without reading the list of containers or the whole
  // status again.
  expect(first.calls.filter(({ path }) => /^\/containers$|\/status$/.test(path))).toEqual([]);

  await openTab('性能');
  await holds(section('当前运行方案'), '自定义');
  await app.choose('选择性能方案', '高性能');
  // Choosing a preset shows its values at once, but they become the running ones only after
  // applying.
  await holds(section('选择方案'), '512M');
  await app.choose('时区', 'Asia/Tokyo (UTC+9)');
  await drawer().getByText('开启（调试）').click();
  await runTask(button(drawer(), '保存并生效'));
  await holds(section('当前运行方案'), '512M');

  await openTab('扩展');
  const choice = drawer().getByRole('combobox', { name: '选择要安装的扩展' });
  // PHP has it under the name "Zend OPcache".
  await choice.fill('opcache');
  await app.shows('无匹配数据');
  await choice.fill('red');
  await page.getByRole('option', { name: 'redis' }).click();
  await app.choose('选择要安装的扩展', 'xdebug');
  await runTask(button(drawer(), '安装选中（2）'), '安装');
  await holds(section('已生效扩展'), 'xdebug');
  await drawer().getByRole('textbox', { name: '禁用的扩展' }).fill('xdebug');
  // Saving only writes the list; xdebug stays loaded until the next step applies it.
  await button(drawer(), '保存配置').click();
  await expect.poll(() => lastBody(`/php/${name}/config/extensions`)).toMatchObject({ disabled: ['xdebug'] });
  await runTask(button(drawer(), '保存并生效'));
  await section('已生效扩展').getByText('xdebug').waitFor({ state: 'detached' });

  await openTab('站点');
  await holds(drawer(), '配置已生效');
  await drawer().getByRole('textbox', { name: '运行目录' }).fill(' public ');
  await drawer().getByText('开启', { exact: true }).click();
  await runTask(button(drawer(), '保存并生效'));
  // The folder is sent without its spaces and taken as relative to /var/www/html.
  await holds(section('当前运行状态'), '/var/www/html/public');
  await holds(drawer(), '配置已生效');

  await openTab('概览');
  await button(drawer(), '刷新').click();
  await holds(section('PHP 配置'), 'Asia/Tokyo');
  await holds(section('PHP 配置'), '开启');
  await holds(section('已加载扩展'), 'redis');
  await closeDrawer();

  await publish('php', name, 'PHP.example.com');
  // The domain typed with capitals is sent in lower case, and the list of domains travels as a
  // JSON string.
  expect(lastBody('/caddy/sites')).toEqual({
    domains: '["php.example.com"]',
    backend: { scheme: 'http', host: '127.0.0.1', port: expect.any(Number) },
  });
  await app.visit('/website/site');
  await app.shows('php.example.com');
});

test('a refused PHP setting stays in its field, and a busy agent saves it without applying it', async () => {
  run(first, 'php', 'blog');
  await openDrawer('php', 'blog', '站点');
  const root = drawer().getByRole('textbox', { name: '运行目录' });
  await root.fill('../etc');
  await button(drawer(), '保存配置').click();
  await app.shows('运行目录不合法');
  expect(await root.inputValue()).toBe('../etc');

  // Lasts ten minutes, far longer than the test, so the node stays busy until the task is removed.
  const other = first.tasks.start('php-ext-install', { milliseconds: 600_000 });
  await root.fill('web');
  await button(drawer(), '保存并生效').click();
  await agree();
  await holds(page.locator('.el-message--warning'), '另一个 PHP 任务正在执行');
  first.tasks.remove(other);
  await root.fill('dropped');
  await button(drawer(), '重置').click();
  // Resetting goes back to web, which shows that the node kept the value although it could not
  // apply it.
  await expect.poll(() => root.inputValue()).toBe('web');
  await holds(drawer(), '有未生效的更改');
});

test('containers of the same name on two nodes are never mixed up, and each opening reads afresh', async () => {
  // Only the image tells the two containers apart, so it reveals whose data the drawer shows.
  run(first, 'go', 'web', { image: 'golang:1.23' });
  run(second, 'go', 'web', { image: 'golang:1.24', cmd: KEEP_ALIVE_COMMAND });
  await openDrawer('go', 'web', '概览');
  await holds(drawer(), '运行中');
  await closeDrawer();
  await button(card('web'), '停止').click();
  await button(card('web'), '启动').waitFor();
  await button(card('web'), '编辑').click();
  // The drawer said running when it was last open, and must not show that again from memory.
  await holds(section('基本信息'), '已停止');

  const late = first.faults.hold('/go/web/status');
  await button(drawer(), '刷新').click();
  await closeDrawer();
  await app.pickNode('乙');
  await button(card('web'), '详情').click();
  await holds(drawer(), 'golang:1.24');
  // The status of the first node's container arrives while the second's is open under the same
  // name.
  await late.release();
  await app.settled();
  expect(await drawer().textContent()).not.toContain('golang:1.23');
  await closeDrawer();
  // The chosen node outlasts a test, and the next one expects to begin at the first.
  await app.pickNode('甲');
});

test('an old agent locks the cards, and a refusing node says why', async () => {
  const notice = page.locator('main .el-alert');
  run(first, 'java', 'fresh', { cmd: KEEP_ALIVE_COMMAND });
  // A node without the Java interface is taken for one with an old agent.
  first.faults.set('/java', { missing: true });
  await app.visit('/env/java');
  await holds(notice, '当前被控版本较低，暂不支持 Java 环境管理。请先升级被控程序后再试');
  const locked = await card('fresh').getByRole('button', { disabled: true }).allInnerTexts();
  // The list is exact, so the card's other buttons must stay usable.
  expect(locked).toEqual(['初始化', '详情']);

  second.faults.set('/containers', { refuse: 'Docker 未运行' });
  await app.pickNode('乙');
  await holds(page.locator('main .failed'), 'Docker 未运行');
  // A node that refuses is not an old one, so the advice to upgrade must go with the change of
  // node.
  expect(await notice.count()).toBe(0);
  second.faults.clear();
  await app.button('重试').click();
  await app.shows('暂无 Java 环境容器');
});
