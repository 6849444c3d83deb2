/*
 * Drives the container editor of a running app against two simulated nodes, and compares the form
 * with the requests a node received and the containers it then has. Most steps go through the
 * small helpers below, which fill in a dialog and wait until it has gone. Containers, recorded
 * calls and stored passwords last for the whole run, so container names and the order of the tests
 * matter; only the faults are cleared after each test.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let page: Page;
let fleet: ReturnType<typeof fleetOf>;
let first: FleetPeer;
let second: FleetPeer;

beforeAll(async () => {
  app = await openApp();
  page = app.page;
  fleet = fleetOf(page);
  // Remark and id together make the label by which the tests pick a node, such as '甲 (1)'.
  first = await fleet.startNode(1, { remark: '甲' });
  second = await fleet.startNode(2, { remark: '乙' });
});
afterEach(() => [first, second].forEach((node) => node.faults.clear()));
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/**
 * Without the exact match '容器名称' would also find the field '输入容器名称' of the loading dialog.
 */
const field = (label: string) => page.getByLabel(label, { exact: true });
const createRequests = (node: FleetPeer) =>
  node.calls.filter(({ path }) => path === '/containers/create').map(({ body }) => body as object);
/**
 * Asks the app's own store and not the node, and is undefined when nothing is kept for the
 * container.
 */
const storedPassword = () =>
  page.evaluate(async () => {
    const place = { nodeId: 1, serviceType: 'mysql', containerName: 'mysql8' } as const;
    return (await api.serviceCredFindByContainer(place))?.password;
  });

/**
 * Answers the confirmation with yes and waits until it is gone. The default question fits
 * installing and updating alike; a test that wants a special warning passes its text. Tests that
 * cancel, or change something while the question is open, go through the dialog themselves.
 */
async function submit(button: string, question = '确定要将容器') {
  await app.button(button).click();
  await app.dialog('操作确认').getByText(question).waitFor();
  await app.dialog('操作确认').getByRole('button', { name: '确定' }).click();
  await app.dialog('操作确认').waitFor({ state: 'detached' });
}

async function leaveMonitor() {
  await app
    .dialog('任务进度')
    .getByRole('button', { name: /后台运行|关闭/ })
    .click();
  await app.dialog('任务进度').waitFor({ state: 'hidden' });
}

async function loadByName(name: string) {
  await app.button('变更容器').click();
  await field('输入容器名称').fill(name);
  await page.keyboard.press('Enter');
}

async function importCommand(line: string) {
  await app.button('导入命令').click();
  await field('docker run 命令').fill(line);
  await app.button('解析并填充').click();
}

test('MySQL is installed from the store, gets a memory limit, and goes with its data and password', async () => {
  const card = page.getByRole('article', { name: 'mysql8' });
  async function pickFromCardMenu(command: string) {
    await card.getByRole('button', { name: '更多' }).click();
    await page.getByRole('menuitem', { name: command }).click();
  }

  await app.visit('/app');
  await page.getByRole('article', { name: 'MySQL 8' }).getByRole('button', { name: '安装' }).click();
  await page.getByRole('dialog').getByRole('button', { name: '安装' }).click();
  await app.shows('应用配置已加载');
  expect(await field('容器名称').isDisabled()).toBe(true);
  // A blank counts as no password, so installing stays disabled.
  await field('root 密码').fill(' ');
  expect(await app.button('安装应用').isDisabled()).toBe(true);
  await app.button('生成').click();
  const password = await field('root 密码').inputValue();
  expect(password).toHaveLength(20);

  // A look at another tab must not replace a password that may have been copied already.
  await app.button('新建标签').click();
  // The editor must really have left the page first, or the comparison below would only read the
  // old field again.
  await field('root 密码').waitFor({ state: 'detached' });
  await page.getByRole('tab', { name: '容器编辑' }).click();
  expect(await field('root 密码').inputValue()).toBe(password);

  await submit('安装应用');
  // The form is still filled while the monitor is open, and is emptied once the installation has
  // succeeded.
  expect(await field('容器名称').inputValue()).toBe('mysql8');
  await leaveMonitor();
  await expect.poll(() => field('容器名称').inputValue()).toBe('');
  expect(await storedPassword()).toBe(password);
  await expect.poll(() => first.containers.has('mysql8')).toBe(true);
  expect(first.containers.get('mysql8').settings.env).toContain(`MYSQL_ROOT_PASSWORD=${password}`);

  await app.visit('/node/container');
  await pickFromCardMenu('编辑容器');
  await app.shows('容器配置已加载');
  await app.choose('资源预设', '自定义');
  await field('内存').fill('2');
  // Taken before the update, since its variables are compared with the new request below. The
  // extra network is put straight into the node's container to bring up the warning that an update
  // cuts this connection.
  const { settings, furtherNetworks } = first.containers.get('mysql8');
  furtherNetworks.push('a_default');
  await submit('更新应用', '更新后容器只连接网络 kvr-network，与 a_default 的连接会断开');
  await leaveMonitor();
  await app.shows('更新模式');
  const [created, updated] = createRequests(first);
  // Files are copied out of the image only at the first installation.
  const changed = { env: expect.arrayContaining(settings.env), memory: 2 * 1024 ** 3, update: true };
  // The update repeats the whole first request, with three differences: the variables hold at
  // least those the container had, the 2 typed as memory arrives as 2 × 1024³ = 2147483648 bytes,
  // and the update flag is set. toEqual treats an undefined initFiles like an absent one.
  expect(updated).toEqual({ ...created, ...changed, initFiles: undefined });
  await expect.poll(() => first.containers.get('mysql8').settings.memory).toBe(2 * 1024 ** 3);

  await app.visit('/node/container');
  await card.getByRole('button', { name: '停止' }).click();
  await card.getByRole('button', { name: '启动' }).waitFor();
  await pickFromCardMenu('删除容器');
  await app.dialog('删除容器').getByText('清理挂载数据目录').click();
  await app.button('确认删除').click();
  await card.waitFor({ state: 'detached' });
  // With the box ticked the data directory goes from the node's disk, and the stored password goes
  // with the container. The next test installs under the same name and needs this empty start.
  expect(existsSync(join(first.root, 'mysql8'))).toBe(false);
  expect(await storedPassword()).toBeUndefined();
});

test('a failed installation keeps the form, and the next one takes the password that was stored', async () => {
  await app.visit('/node/container-editor?appId=mysql8');
  await app.pickNode('甲 (1)');
  const password = await field('root 密码').inputValue();
  await field('镜像').fill('mysql:8.4-typed');
  await app.button('安装应用').click();
  await app.shows('确定要将容器 "mysql8" 安装到节点 "甲 (1)" 吗？镜像：mysql:8.4-typed');
  // Only the next run fails; the second installation below reaches the real method again.
  vi.spyOn(first.containers, 'run').mockImplementationOnce(() => {
    throw new Error('镜像拉取失败');
  });
  await app.dialog('操作确认').getByRole('button', { name: '确定' }).click();
  await app.shows('镜像拉取失败');
  await leaveMonitor();
  expect(await field('root 密码').inputValue()).toBe(password);

  await app.visit('/node/container-editor?appId=mysql8');
  // A form opened afresh makes up a new password. The one from the failed attempt was stored
  // nonetheless, and it wins: the container gets the first password and the store keeps it.
  expect(await field('root 密码').inputValue()).not.toBe(password);
  await submit('安装应用');
  await app.shows('已沿用此前为该容器保存的数据库密码');
  await app.closeMonitor({ whenDone: true });
  await expect.poll(() => field('容器名称').inputValue()).toBe('');
  expect(first.containers.get('mysql8').settings.env).toContain(`MYSQL_ROOT_PASSWORD=${password}`);
  expect(await storedPassword()).toBe(password);
});

test('a container that cannot be read is never taken for the one before it', async () => {
  // The editor updates only containers with this label; another test shows one without it being
  // refused.
  const labels = { 'managed-by': 'kvr' };
  second.containers.run({ name: 'former', image: 'former:1', labels });
  second.containers.run({ name: 'next', image: 'next:1', labels });
  await app.visit('/node/container-editor?name=former&nodeId=2');
  await expect.poll(() => app.button('更新应用').isEnabled()).toBe(true);

  // Fails only the reading of 'next'. The form of 'former' was ready to be updated just before, so
  // a button left enabled could write the wrong container's settings.
  second.faults.set('/containers/next/inspect', { refuse: '磁盘读取错误' });
  await app.visit('/node/container-editor?name=next&nodeId=2');
  const failure = '读取容器 "next" 失败: 磁盘读取错误';
  await app.shows(failure);
  expect(await app.button('更新应用').isDisabled()).toBe(true);
  // Leaving the editor and coming back must not lose the failure, or the form would look like an
  // ordinary one.
  await app.visit('/app');
  await app.visit('/node/container-editor');
  await app.shows(failure);

  second.faults.clear();
  await app.button('重试').click();
  await expect.poll(() => field('镜像').inputValue()).toBe('next:1');
  expect(await app.button('更新应用').isEnabled()).toBe(true);
});

test('a container is updated only on the node that it was read from', async () => {
  // The same name on both nodes with different images, so the image field tells which node a form
  // was read from. This one has no label and so cannot be updated.
  first.containers.run({ name: 'web', image: 'stranger:1' });
  second.containers.run({ name: 'web', image: 'nginx:2', labels: { 'managed-by': 'kvr' } });

  await app.visit('/node/container-editor?name=web&nodeId=2');
  await expect.poll(() => field('镜像').inputValue()).toBe('nginx:2');
  await app.pickNode('甲 (1)');
  await app.shows('该容器位于节点 "乙 (2)"，请切换回该节点后再更新');
  expect(await app.button('更新应用').isDisabled()).toBe(true);

  await app.visit('/app');
  // Coming back selects the container's own node again: the question names 乙 although 甲 was picked
  // before leaving.
  await app.visit('/node/container-editor');
  await app.button('更新应用').click();
  await app.shows('确定要将容器 "web" 更新到节点 "乙 (2)" 吗？镜像：nginx:2');
  await app.dialog('操作确认').getByRole('button', { name: '取消' }).click();

  await field('镜像').fill('typed');
  // The reading of node 2 is held while the operator moves on to node 1. When its answer comes at
  // last it must not overwrite what was typed.
  const late = second.faults.hold('/containers/web/inspect');
  await app.visit('/node/container-editor?name=web&nodeId=2');
  await late.reached;
  await app.pickNode('甲 (1)');
  await late.release();
  await app.settled();
  expect(await field('镜像').inputValue()).toBe('typed');

  await loadByName('web');
  await app.shows('非本工具创建的容器，无法操作');
  expect(await field('镜像').inputValue()).toBe('stranger:1');
  expect(await app.button('更新应用').isDisabled()).toBe(true);
  // Covers the whole run up to here, as calls are never emptied: no earlier test may create a
  // container on the second node.
  expect(createRequests(second)).toEqual([]);
});

test('an imported line survives every failure, and a late success spares the next form', async () => {
  await app.visit('/node/container-editor?appId=unknown');
  await app.shows('应用模板不存在: unknown');
  await importCommand('podman run redis');
  await app.shows('请输入以 docker run 开头的命令');
  // The dialog stays open after a rejected line, so the field is filled directly and not through
  // importCommand.
  await field('docker run 命令').fill('docker run --name cache redis:8 redis-server --requirepass s3cret');
  await app.button('解析并填充').click();
  await app.pickNode('乙 (2)');

  await loadByName('nothing');
  await app.shows('容器不存在: nothing');
  await app.dialog('加载容器配置').getByRole('button', { name: '取消' }).click();
  // A refusal shows the node's own reason, a bare 404 a general text, and a cut connection names
  // the node. The form is not filled again between the rounds, so each submit also proves that the
  // imported line is still there.
  for (const [fault, message] of [
    [{ refuse: '磁盘空间不足' }, '磁盘空间不足'],
    [{ missing: true }, '操作失败'],
    [{ cut: true, missing: true }, '请求节点 2 失败'],
  ] as const) {
    second.faults.set('/containers/create', fault);
    await submit('安装应用');
    await page.getByRole('alert').getByText(message).waitFor();
  }

  const slow = second.faults.hold('/containers/create');
  await submit('安装应用');
  await slow.reached;
  // Replaces the form while the creation of 'cache' is still waiting at the node.
  await importCommand('docker run --name next nginx');
  await app.dialog('导入 Docker 命令').waitFor({ state: 'hidden' });
  // Set before the creation is let go, or the first question about the task could slip through and
  // finish it too early.
  const end = second.faults.hold('/tasks');
  await slow.release();
  await leaveMonitor();
  await expect.poll(() => second.containers.has('cache')).toBe(true);
  // The monitor has asked for the task. Now the editor does, and then who follows what the monitor left running.
  const taskReads = () => second.calls.filter(({ path }) => path.startsWith('/tasks/')).length;
  await expect.poll(taskReads).toBeGreaterThanOrEqual(3);
  await end.release();
  await app.settled();
  // The success belongs to 'cache', so it may empty only that form; 'next' has to remain.
  expect(await field('容器名称').inputValue()).toBe('next');
  expect(second.containers.get('cache').settings.cmd).toEqual(['redis-server', '--requirepass', 's3cret']);
});

test('a new image runs with its own variables and command once those of the former one are removed', async () => {
  second.containers.run({ name: 'shop', image: 'nginx:1', labels: { 'managed-by': 'kvr' } });
  await app.visit('/node/container-editor?name=shop&nodeId=2');
  await expect.poll(() => field('镜像').inputValue()).toBe('nginx:1');
  await field('镜像').fill('nginx:2');
  // Holds a request the editor makes before it asks, which leaves time to put the focus into the
  // command field as if someone were typing there.
  const late = second.faults.hold('/containers');
  await app.button('更新应用').click();
  await late.reached;
  await field('启动命令').focus();
  await late.release();
  await app.dialog('操作确认').getByText('请先核对 PATH、NGINX_VERSION、启动命令').waitFor();
  // What is being typed as the question opens does not answer it.
  await expect.poll(() => page.locator(':focus').getAttribute('aria-label')).not.toBe('启动命令');
  // Space would press a focused confirm button. The dialog must still be open afterwards, or the
  // click on 取消 would find nothing.
  await page.keyboard.press('Space');
  await app.dialog('操作确认').getByRole('button', { name: '取消' }).click();

  const variables = page.getByRole('group', { name: '环境变量' }).getByRole('button', { name: '删除' });
  // Each removal moves the others up, so the first button is pressed until none is left.
  while (await variables.count()) await variables.first().click();
  await field('启动命令').fill('');
  await submit('更新应用');
  await app.closeMonitor({ whenDone: true });
  // No variable was sent from the form, so this value comes from the new image itself.
  expect(second.containers.get('shop').settings.env).toContain('NGINX_VERSION=2');
});

test('an imported range of ports is published and read again, and the paths of the node are named', async () => {
  await app.visit('/node/container-editor');
  await app.pickNode('乙 (2)');
  await importCommand(
    'docker run --name ftp -p 21000-21010:21000-21010 -v /srv/ftp:/data -v /etc/localtime:/etc/localtime:ro vsftpd',
  );
  await page.getByRole('alert').getByText('/srv/ftp、/etc/localtime').waitFor();
  await submit('安装应用');
  await app.closeMonitor({ whenDone: true });
  const { ports, volumes } = second.containers.get('ftp').settings;
  // 21000 to 21010 with both ends makes 11 ports, each published as an entry of its own. Of the
  // two mounts only /data becomes a volume; the alert above has named both paths of the node.
  expect([Object.keys(ports).length, volumes]).toEqual([11, ['/data']]);

  await loadByName('ftp');
  await app.shows('容器配置已加载');
  // Read back, the 11 separate ports are joined into the one range that was imported.
  expect(await field('容器内端口').inputValue()).toBe('21000-21010');
});

test('the assistant gets the form once there is something in it', async () => {
  await app.visit('/node/container-editor?appId=redis');
  // Empties the form that the template had filled, so the assistant has nothing to take. A typed
  // image alone is enough to hand the form over.
  await app.button('新建容器').click();
  await app.button('问 AI').click();
  await app.shows('请先填写一些配置再问 AI');
  await field('镜像').fill('nginx');
  await app.button('问 AI').click();
  await app.button('移除页面上下文').waitFor();
});
