/*
 * Drives the pages for containers and virtual machines against two peer nodes, and checks both
 * what the user sees and what the first node was sent. One app, page and fleet serve the whole
 * run, and the tests depend on their order: `web` and `win`, created early on, are used by later
 * tests, and some tests go on in the drawer that the one before left open. Faults make a node
 * refuse, cut or hold back a reply, while changes made directly to a node's `virt` state stand for
 * what happens behind the page's back.
 */
import { existsSync, readdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Locator, Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test } from 'vitest';
import { openApp, type App } from './app';
import { button } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { good } from './peers/fleet/routes';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page, 'localhost');
  first = await fleet.startNode(1, { type: '4', remark: '甲' });
  second = await fleet.startNode(2, { type: '4', remark: '乙' });
  first.virt.taskMilliseconds = second.virt.taskMilliseconds = 0;
});
// Runs after a failed test too, so a fault left behind cannot spoil the next one.
afterEach(() => [first, second].forEach((node) => node.faults.clear()));
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * These are functions because `app` and `page` have no value until beforeAll has run.
 */
const card = (name: string) => page.getByRole('article', { name, exact: true });
const drawer = () => app.dialog('实例详情');
const section = (name: string) => drawer().getByRole('region', { name });
const row = (place: Locator, text: string) => place.getByRole('row').filter({ hasText: text });
const openTab = (name: string) => drawer().getByRole('tab', { name }).click();
/**
 * The latest request to the first node that was not a GET, so lists read again in between do not
 * hide it. Requests to the second node are not seen here.
 */
const lastChange = () => first.calls.findLast(({ method }) => method !== 'GET')!;

async function confirm(title: string, answer: string) {
  // Narrows the message box by its title, since ordinary dialogs can be open at the same time.
  // Waiting until it is hidden keeps a following box with the same title from being mistaken for
  // this one.
  const box = page.locator('.el-overlay-message-box').and(app.dialog(title));
  await button(box, answer).click();
  await box.waitFor({ state: 'hidden' });
}
async function close(dialog: Locator) {
  await dialog.getByRole('button', { name: '关闭此对话框' }).click();
  await dialog.waitFor({ state: 'hidden' });
}
async function finishTask() {
  // The dialog has to appear first: before that, the last task may still be an earlier one that is
  // already completed, and the poll would pass at once. Only tasks of the first node are looked
  // at.
  await app.dialog('任务进度').waitFor();
  await expect.poll(() => first.tasks.all().at(-1)?.status).toBe('completed');
  await app.closeMonitor();
}

test('a new node leads to its initialisation, which can be tried again after a refusal', async () => {
  // A node that cannot tell is not said to lack Incus.
  first.faults.set('/virt/env', { refuse: '正在维护', status: 503 });
  await app.visit('/virt/instances');
  await app.shows('正在维护');
  expect(await app.button('前往概览页初始化').count()).toBe(0);
  first.faults.clear();
  await app.button('重试').click();
  await app.button('前往概览页初始化').click();
  await app.button('初始化 Incus').click();
  first.faults.set('/virt/env/init', { refuse: '', status: 500 });
  await app.button('确认初始化').click();
  await app.shows('提交失败 HTTP 500');
  // Neither the failed check of the environment nor the missing initialisation has let the page
  // ask for instances so far.
  expect(first.calls.map(({ path }) => path)).not.toContain('/virt/instances');

  first.faults.clear();
  await app.button('确认初始化').click();
  await finishTask();
  await app.button('刷新').click();
  await app.shows('Incus 运行中');
  await app.button('立即同步').click();
  await app.shows('已同步');

  // The second node has not been initialised, so it must offer that again while the first keeps
  // its running Incus. What is known of one node must not carry over to the other.
  await app.pickNode('乙');
  await app.button('初始化 Incus').waitFor();
  expect(await page.getByText('防火墙联动').count()).toBe(0);
  await app.pickNode('甲');
  await app.shows('Incus 运行中');
});

test('a container and a blank machine are created, and a refusal keeps the form', async () => {
  await app.visit('/virt/instances');
  await app.button('创建第一个实例').click();
  await app.shows('环境就绪');
  await page.getByLabel('实例名称').fill('web');
  // What a blank disk fills in is no limit of the container that is created in its place.
  for (const choice of ['空白磁盘', '镜像库', '容器实例'])
    await page.getByText(choice, { exact: true }).click();
  await app.choose('发行版', 'Ubuntu');
  await page.getByLabel('登录密码').fill(' s3cret ');
  await app.button('+ 添加').click();
  await app.choose('协议', 'TCP + UDP');
  await page.getByLabel('宿主端口').fill('8080');
  await page.getByLabel('容器内端口').fill('80');
  await page.getByLabel('设备名').fill('http');
  await page.getByLabel('内存（MiB）').fill('2048');

  // The refusal comes after the confirmation. The second attempt fills in nothing again, so it
  // succeeds only if the form kept its values.
  first.faults.set('/virt/instances', { refuse: '镜像源异常' });
  await app.button('创建实例').click();
  await confirm('创建确认', '确认创建');
  await app.shows('镜像源异常');
  first.faults.clear();
  await app.button('创建实例').click();
  await confirm('创建确认', '确认创建');
  await finishTask();
  // The password keeps its outer spaces. `TCP + UDP` becomes two mappings of 8080 to 80, the
  // second named with a `u` at the end, and 2048 is sent as `2048MiB`. No CPU limit or disk size
  // may appear, although the blank disk was chosen for a moment.
  expect(lastChange().body).toEqual({
    name: 'web',
    type: 'container',
    start: true,
    password: ' s3cret ',
    source: { mirror: 'kivoran', alias: 'ubuntu/24.04/cloud' },
    ports: [
      { name: 'http', protocol: 'tcp', listen_port: 8080, connect_port: 80 },
      { name: 'httpu', protocol: 'udp', listen_port: 8080, connect_port: 80 },
    ],
    limits_memory: '2048MiB',
  });

  await page.getByLabel('实例名称').fill('win');
  await page.getByText('虚拟机', { exact: true }).click();
  expect(await page.getByLabel('磁盘大小（GB）').inputValue()).toBe('20');
  await page.getByText('空白磁盘', { exact: true }).click();
  await app.button('创建实例').click();
  await confirm('创建确认', '确认创建');
  await finishTask();
  // A blank machine is sent with `empty` and is not started. It carries none of the password,
  // source or ports that the container was sent with.
  expect(lastChange().body).toEqual({
    name: 'win',
    type: 'virtual-machine',
    start: false,
    empty: true,
    limits_cpu: '2',
    limits_memory: '4096MiB',
    disk_size_gb: 20,
  });
});

test('a machine that ignores the power button is stopped by force', async () => {
  await app.visit('/virt/instances');
  await button(card('win'), '启动').click();
  await finishTask();
  await button(card('win'), '停止').click();
  await confirm('操作确认', '确定');
  // The ordinary stop fails at the node first; only then does the page offer the forced one, which
  // needs a confirmation of its own.
  await app.shows('实例未在限定时间内关机');
  await confirm('强制停止', '强制停止');
  await finishTask();
  // Makes later ordinary stops possible again. The start below leaves `win` running, as the tests
  // of its restart and its display need it.
  first.virt.get('win').ignoresPowerButton = false;
  await button(card('win'), '启动').click();
  await finishTask();
});

test('the text console connects, and a new password is recorded', async () => {
  await app.visit('/virt/instances');
  await button(card('web'), '终端').click();
  const terminal = app.dialog('实例控制台 · web');
  await terminal.getByText('已连接').waitFor();
  // The shell has to work out the sum: the echo of the typed text contains `$((6 * 7))up`, so
  // `42up` can come only from a command that really ran.
  await page.keyboard.type('echo $((6 * 7))up\n');
  await terminal.getByText('42up').waitFor();
  await button(terminal, '获取 root？').hover();
  await page.getByRole('tooltip', { name: '镜像默认用户（ubuntu）' }).waitFor();
  await close(terminal);
  // Closing the dialog must also end the connection to the node. That takes a moment, hence the
  // poll.
  await expect.poll(first.openSockets).toBe(0);

  await button(card('web'), '详情').click();
  await drawer().getByText('••••••••').waitFor();
  // The dots must not be a mere covering: the password may not stand anywhere in the markup until
  // it is asked for.
  expect(await drawer().innerHTML()).not.toContain('s3cret');
  expect(await drawer().getByRole('tab').allInnerTexts()).toEqual(['概览', '配置', '网络', '导出']);
  await button(drawer(), '显示').click();
  await button(drawer(), '重置密码').click();
  await app.button('确认重置').click();
  await app.shows('密码长度不能少于 6 位');
  await app.button('随机生成').click();
  await app.button('确认重置').click();
  await app.shows('密码已重置');
  // Twelve characters from letters and the digits 2 to 9, so neither 0 nor 1 occurs. The node must
  // hold the new password, and the drawer, where it was uncovered above, must show the same one.
  expect(first.virt.get('web').initial_password).toMatch(/^[A-Za-z2-9]{12}$/);
  await drawer().getByText(first.virt.get('web').initial_password).waitFor();
});

test('an edit of the ports survives a broken save and spares a mapping made meanwhile', async () => {
  // The drawer of `web` is still open from the test before.
  const ports = section('端口映射');
  await openTab('网络');
  await button(ports, '编辑').click();
  await button(row(ports, 'httpu'), '删除').click();
  await button(ports, '添加端口').click();
  await ports.getByLabel('监听端口').last().fill('2222');
  await ports.getByLabel('转发端口').last().fill('22');

  // Added on the node while the form is being edited. The refresh that follows must neither
  // discard the edit nor let the later save remove this mapping.
  first.virt.get('web').ports.push({ name: 'other', protocol: 'tcp', listen_port: 53, connect_port: 53 });
  await button(drawer(), '刷新').click();
  first.faults.set('/virt/instances/web/ports', { refuse: '端口已被占用' });
  await button(ports, '保存').click();
  await app.shows('端口已被占用');
  // After a plain refusal the reply is now cut off. The edit has to outlive both, as the third
  // save enters nothing anew.
  first.faults.set('/virt/instances/web/ports', { cut: true });
  await button(ports, '保存').click();
  await page.getByText('请求节点 1 失败').waitFor();
  first.faults.clear();
  await button(ports, '保存').click();
  await row(ports, '0.0.0.0:2222').waitFor();
  // Of `http` and `httpu` the second was deleted, `other` came from outside, and the new mapping
  // of 2222 to 22, left without a name, is called after its listening port.
  expect(first.virt.get('web').ports.map(({ name }) => name)).toEqual(['http', 'other', 'p2222']);
  await close(drawer());
});

test('a machine without limits says what Incus gives it, and a container that it has none', async () => {
  // Both instances are changed on the node itself, so the page learns of it only through the
  // refresh.
  first.virt.add({ name: 'plain', type: 'virtual-machine' });
  Object.assign(first.virt.get('web'), { limit_memory: '' });
  await app.button('刷新').click();
  await card('plain').getByText('默认（1 核） / 默认（1 GiB）').waitFor();
  await card('web').getByText('不限').waitFor();
  await button(card('plain'), '详情').click();
  await openTab('配置');
  await row(drawer(), '根磁盘容量').getByText('默认（通常 10 GiB）').waitFor();
  await button(drawer(), '编辑').click();
  await app.shows('留空 = 默认（1 核）');
  await drawer().getByText('默认（通常 10 GiB），不可扩容').waitFor();
  await close(drawer());
  // Taken away again, so that later lists of the first node do not contain it.
  first.virt.remove('plain');
});

test('a machine is resized and restarted, and keeps the limits that were not touched', async () => {
  // `0-3` is a range of cores and no number, so the form shows it in a hint and leaves it alone.
  // The memory can be converted: 2GiB is shown as 2048 MiB.
  Object.assign(first.virt.get('win'), { limit_cpu: '0-3', limit_memory: '2GiB' });
  await button(card('win'), '详情').click();
  await openTab('配置');
  await button(drawer(), '编辑').click();
  await app.shows('当前 0-3，留空 = 不修改');
  expect(await drawer().getByLabel('内存（MiB）').inputValue()).toBe('2048');
  // Saving an untouched form must be recognised as no change, even though the memory is written in
  // another unit than on the node.
  await button(drawer(), '保存').click();
  await app.shows('没有修改的内容');

  await drawer().getByLabel('磁盘扩容（GB）').fill('30');
  await button(drawer(), '保存').click();
  await confirm('磁盘扩容确认', '确认扩容');
  await app.shows('30GiB');
  // Only the field that was changed is sent. A limit sent along could overwrite the range of
  // cores.
  expect(lastChange().body).toEqual({ disk_size_gb: 30 });
  await app.button('立即重启').click();
  await finishTask();
  // The drawer of `win` stays open, and the next two tests go on in it.
  await app.button('立即重启').waitFor({ state: 'hidden' });
});

test('a machine gets a public address, but never the one at which the console reaches its node', async () => {
  const addresses = section('公网 IP');
  await openTab('网络');
  await button(addresses, '绑定').click();
  await addresses.locator('.el-select').click();
  // The address is listed with its reason but cannot be chosen, as the console itself reaches the
  // node there.
  expect(await page.getByRole('option', { name: '127.0.0.1 主控连接' }).isDisabled()).toBe(true);
  await page.getByRole('option', { name: '203.0.113.11' }).click();
  await button(addresses, '确认绑定').click();
  await confirm('绑定确认', '确认绑定');
  await app.button('前往官网教程').waitFor();
  // The hints on the network inside the instance open after a binding, and must be closed before
  // the drawer can be used again.
  await close(app.dialog('实例内网络配置'));
  await button(row(addresses, '203.0.113.11'), '解绑').click();
  await confirm('解绑确认', '确认解绑');
  await app.shows('未绑定（入站走 NAT 与端口映射）');
});

test('discs go in and out, and the display follows the state of the machine', async () => {
  await openTab('光盘');
  await button(row(drawer(), 'debian-13-netinst.iso'), '挂载').click();
  await confirm('挂载光盘', '挂载');
  await button(drawer(), '选择驱动盘').click();
  await button(row(app.dialog('选择驱动光盘'), 'virtio-win.iso'), '选为驱动盘').click();
  await button(drawer(), '卸下').waitFor();
  // An installation disc goes into the list under a device name, whereas the driver disc has a
  // field of its own. Each is therefore taken out with its own button below.
  expect(first.virt.get('win')).toMatchObject({
    discs: [{ device: 'iso0', file: 'debian-13-netinst.iso' }],
    driverDisc: 'virtio-win.iso',
  });
  await button(drawer(), '卸下').click();
  await confirm('卸下驱动光盘', '卸下');
  await button(drawer(), '选择驱动盘').waitFor();
  await button(drawer(), '卸载').click();
  await confirm('卸载光盘', '卸载');
  await app.shows('未挂载光盘（最多 4 块）');

  await openTab('显示器');
  // The button depends on the state of the machine, which may arrive after the tab is shown.
  await expect.poll(() => app.button('打开图形控制台').isEnabled()).toBe(true);
  await app.button('打开图形控制台').click();
  const screen = await app.window(/spice-console/);
  await screen.getByText('图形控制台 · win').waitFor();
  await screen.getByLabel('虚拟机画面').waitFor();
  // Changed on the node without a word to the app. The console's window has to notice by itself,
  // whereas the drawer is refreshed by hand below.
  first.virt.get('win').status = 'Stopped';
  await screen.getByRole('status').getByText('虚拟机已停止').waitFor();
  await screen.close();
  await openTab('概览');
  await button(drawer(), '刷新').click();
  await openTab('显示器');
  await app.shows('实例未运行：启动实例后即可连接图形控制台');
  expect(await app.button('打开图形控制台').isDisabled()).toBe(true);
  await close(drawer());
});

test('a snapshot is made, restored and deleted; a refused list is not an empty one', async () => {
  const snapshots = app.dialog('快照管理 · web');
  // The list itself is refused. The page must give the reason and a way to retry, and say that
  // there are no snapshots only once an answer has come.
  first.faults.set('/virt/instances/web/snapshots', { refuse: '存储池忙' });
  await button(card('web'), '快照').click();
  await snapshots.getByText('存储池忙').waitFor();
  first.faults.clear();
  await button(snapshots, '重试').click();
  await app.shows('暂无快照');

  // Unlike a password, the name loses its outer spaces: the path checked below contains plain
  // `before-1`.
  await snapshots.getByLabel('快照名称').fill(' before-1 ');
  await page.keyboard.press('Enter');
  await confirm('创建确认', '确定创建');
  await finishTask();
  await button(row(snapshots, 'before-1'), '回滚').click();
  await app.button('确认回滚').click();
  await finishTask();
  expect(lastChange().path).toBe('/virt/instances/web/snapshots/before-1/restore');
  await button(row(snapshots, 'before-1'), '删除').click();
  await app.button('确认删除').click();
  await finishTask();
  await app.shows('暂无快照');
  await close(snapshots);
});

test('a stopped instance is exported, downloaded and imported under another name', async () => {
  await button(card('web'), '停止').click();
  await confirm('操作确认', '确定');
  await finishTask();
  await card('web').getByText('已停止').waitFor();
  await button(card('web'), '详情').click();
  await openTab('导出');
  await app.shows('暂无导出记录');
  await button(drawer(), '导出磁盘').click();
  await confirm('导出磁盘', '开始导出');
  await finishTask();

  const folder = join(first.root, 'virt-export');
  // The export just made is the first and only file expected here, so this must be read before
  // another one is planted.
  const file = readdirSync(folder)[0]!;
  await button(row(drawer(), file), '下载').click();
  await expect.poll(() => existsSync(join(app.profile, 'downloads', file))).toBe(true);
  // A name that begins like an export of `web` but can belong to an instance called `web-01`. It
  // must not be listed under `web`, and must still be there after the export of `web` is deleted.
  writeFileSync(join(folder, 'web-01-20250101-120000.tar.gz'), '');
  await app.closeMonitor();
  await close(drawer());

  await app.button('导入备份').click();
  await button(row(page.locator('.el-drawer'), file), '导入').click();
  await page.getByPlaceholder('新实例名').fill('copy');
  await confirm('导入备份', '开始导入');
  await finishTask();
  await close(app.dialog('导入备份'));
  await card('copy').getByText('已停止').waitFor();

  await button(card('web'), '详情').click();
  await openTab('导出');
  await button(drawer(), '删除').click();
  await confirm('删除确认', '删除');
  await app.shows('暂无导出记录');
  expect(readdirSync(folder)).toEqual(['web-01-20250101-120000.tar.gz']);
  await close(drawer());
});

test('a cached image and a broken instance are deleted', async () => {
  await app.button('镜像缓存').click();
  await button(row(app.dialog('镜像缓存'), 'ubuntu 24.04 cloud'), '删除').click();
  await confirm('删除确认', '确认删除');
  await app.shows('暂无缓存镜像');
  await close(app.dialog('镜像缓存'));

  await button(card('copy'), '启动').click();
  await finishTask();
  await card('copy').getByText('运行中').waitFor();
  // The state is set on the node, since no button leads to it; the refresh brings it to the page.
  first.virt.get('copy').status = 'Error';
  await app.button('刷新').click();
  await card('copy').getByText('错误').waitFor();
  first.faults.set('/virt/instances/copy', { refuse: '实例受保护' });
  await button(card('copy'), '删除').click();
  await app.button('确认删除').click();
  await app.shows('实例受保护');
  first.faults.clear();
  // The dialog has stayed open after the refusal, so the same button serves for the second try.
  await app.button('确认删除').click();
  await finishTask();
  await card('copy').waitFor({ state: 'detached' });
  // The broken instance is deleted with `force=1` in the request.
  expect(lastChange().path).toBe('/virt/instances/copy?force=1');
});

test('late replies show under no other instance or node, and a refused list says why', async () => {
  // Holds back the details of `web` until the drawer shows `win`. If the late reply were still
  // accepted, `ubuntu` would turn up in the wrong drawer.
  const lateDetail = first.faults.hold('/virt/instances/web');
  await button(card('web'), '详情').click();
  await close(drawer());
  await button(card('win'), '详情').click();
  await app.button('重置密码（root）').waitFor();
  await lateDetail.release();
  await app.settled();
  expect(await drawer().textContent()).not.toContain('ubuntu');
  await app.button('重置密码（root）').hover();
  await page.getByRole('tooltip', { name: '请先启动实例' }).waitFor();
  await close(drawer());

  // The same name on both nodes, so the state and the length of the list have to tell them apart.
  // The first node still has `web` and `win`; its late list would add a second card to the single
  // `web` expected here.
  second.virt.add({ name: 'web', status: 'Stopping' });
  const lateList = first.faults.hold('/virt/instances');
  await app.button('刷新').click();
  await app.pickNode('乙');
  await card('web').getByText('状态切换中…').waitFor();
  await lateList.release();
  await app.settled();
  expect(await page.locator('article header b').allTextContents()).toEqual(['web']);

  second.faults.set('/virt/instances', { refuse: 'Incus 没有应答' });
  await app.button('刷新').click();
  await app.shows('Incus 没有应答');
  expect(await page.getByText('暂无实例').count()).toBe(0);
});

test('of a node that does not reply, nothing is claimed', async () => {
  second.faults.set('/', { cut: true });
  await app.visit('/virt/overview');
  await app.shows('环境状态获取失败');
  await app.shows('暂无数据（节点离线或未就绪）');
  // The words are verdicts such as unsupported, not found or unavailable, which nobody can give
  // without a reply. `\b0\b` also finds a lone 0, as in a count, but not the one in 10.
  expect(await page.locator('main').innerText()).not.toMatch(
    /不支持|未检出|不可用|不存在|初始化后可用|\b0\b/,
  );
  second.faults.clear();
});

test('a binding in conflict is reasserted, and the card is read anew even after a refusal', async () => {
  // The answer below is built from this same object at each request, so a later change of
  // `conflict` shows up in the next reply.
  const binding = { ip: '2001:db8::7', instance: 'web', device: 'pub0', conflict: true, managed: true };
  second.answer('GET /virt/network/ips', () => good({ bindings: [binding] }));
  await app.visit('/virt/overview');
  await app.shows('冲突');
  binding.conflict = false;
  // The node refuses because only its list was replaced, not its own record of bindings. The card
  // must turn to bound all the same, which proves that the list was read again.
  await app.button('重新维持').click();
  await app.shows('该 IP 未绑定');
  await app.shows('已绑定');
  // The colons of the address are escaped in the path, so `2001:db8::7` becomes
  // `2001%3Adb8%3A%3A7`.
  expect(second.calls.map(({ path }) => path)).toContain('/virt/network/ips/2001%3Adb8%3A%3A7/reassert');
});
