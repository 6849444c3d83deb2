import { execFile } from 'node:child_process';
import { once } from 'node:events';
import { writeFileSync } from 'node:fs';
import { createServer } from 'node:http';
import { connect } from 'node:net';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { afterAll, beforeAll, expect, onTestFinished, test } from 'vitest';
import { WebSocket, WebSocketServer } from 'ws';
import { openApp, type App } from './app';
import { button, closeWindow } from './controls';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';
import { serve } from './peers/loopback';
import { freePort } from './peers/port';
import { startSshd } from './peers/sshd';

let app: App;
let fleet: ReturnType<typeof fleetOf>;
let shop: FleetPeer;
let blog: FleetPeer;
beforeAll(async () => {
  app = await openApp();
  fleet = fleetOf(app.page);
  shop = await fleet.startNode(1, { remark: '商城' });
  blog = await fleet.startNode(2, { remark: '博客', type: '2' });
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

const card = (name: string) => app.page.getByRole('group', { name });
const entry = (port: number) => card('被控白名单管理').getByRole('row', { name: new RegExp(`^${port} `) });
const running = () => app.page.evaluate(async () => (await api.relaylineList()).data);

async function openForwards() {
  await app.visit('/system/relayline');
  await app.pickNode('商城');
}

async function startForward(remotePort: number, mode: string): Promise<number> {
  const localPort = await freePort();
  await button(entry(remotePort), '启动').click();
  const dialog = app.dialog('启动转发');
  await dialog.getByText(mode, { exact: true }).click();
  await dialog.getByLabel('本地端口').fill(String(localPort));
  await button(dialog, '启动').click();
  await app.shows(`${mode}已启动：127.0.0.1:${localPort} → 节点1:${remotePort}`);
  await dialog.waitFor({ state: 'hidden' });
  return localPort;
}

test('a page of the node opens through the proxy, outlives the visit and ends with its entry', async () => {
  const hosts: unknown[] = [];
  const port = await serve(
    createServer(({ headers }, response) => {
      hosts.push(headers.host);
      response.setHeader('content-type', 'text/html; charset=utf-8').end('<title>商城后台</title>');
    }),
  );
  await openForwards();
  await app.shows('暂无白名单记录');
  await app.button('新增').click();
  const form = app.dialog('新增白名单');
  await form.getByLabel('被控端口').fill('70000');
  await button(form, '添加').click();
  await app.shows('端口必须为 1-65535 的整数');
  await form.getByLabel('被控端口').fill(String(port));
  await form.getByLabel('回源 Host').fill(' shop.example.com ');
  shop.faults.set('/relayline', { refuse: '白名单已满', status: 400 });
  await button(form, '添加').click();
  await app.shows('白名单已满');
  shop.faults.clear();
  await button(form, '添加').click();

  const localPort = await startForward(port, '代理转发');
  await button(card('本地转发映射'), `127.0.0.1:${localPort}`).click();
  await (await app.window(/browser/)).getByText('商城后台').first().waitFor();
  expect(hosts[0]).toBe('shop.example.com');

  await app.page.evaluate(() => {
    navigator.clipboard.writeText = () => Promise.reject(new Error('denied'));
    document.oncopy = () =>
      (document.body.dataset.copied = (document.activeElement as HTMLInputElement).value);
  });
  await app.button('复制 127.0.0.1:端口').click();
  await app.shows(`已复制 127.0.0.1:${localPort}`);
  expect(await app.page.locator('body').getAttribute('data-copied')).toBe(`127.0.0.1:${localPort}`);

  await openForwards();
  await card('本地转发映射').getByText('商城 (1)').waitFor();
  await button(entry(port), '删除').click();
  await app.page.getByText(`该端口正在转发（本地 :${localPort}）`).waitFor();
  await app.button('确定').click();
  await app.shows(`已自动停止本地转发 127.0.0.1:${localPort}`);
  await app.shows('暂无运行中的转发');
  await expect(fetch(`http://127.0.0.1:${localPort}`)).rejects.toThrow();
});

test("ssh and a WebSocket take turns in the node's one tunnel", async () => {
  const sshd = await startSshd();
  onTestFinished(sshd.stop);
  const web = createServer();
  new WebSocketServer({ server: web }).on('connection', (socket) => socket.send('你好'));
  const webPort = await serve(web);
  for (const port of [sshd.config.port, webPort]) shop.relayline.allow(port);
  await openForwards();

  const sshPort = await startForward(sshd.config.port, '透明转发');
  const key = join(app.profile, 'login');
  writeFileSync(key, sshd.config.privateKey, { mode: 0o600 });
  const options = ['-F/dev/null', '-oStrictHostKeyChecking=no', '-oUserKnownHostsFile=/dev/null'];
  const login = [...options, '-i', key, '-p', String(sshPort), `${sshd.config.username}@127.0.0.1`];
  expect((await promisify(execFile)('ssh', [...login, 'echo inside'])).stdout).toBe('inside\n');

  await button(entry(webPort), '启动').click();
  const dialog = app.dialog('启动转发');
  await dialog.getByLabel('本地端口').fill(String(sshPort));
  await dialog.getByText('透明转发', { exact: true }).click();
  await app.shows(`本地端口 ${sshPort} 已被现有转发占用`);
  await app.shows('该节点已有透明转发在运行，每节点同时仅支持一条透明转发');
  expect(await button(dialog, '启动').isDisabled()).toBe(true);
  await button(dialog, '取消').click();
  await button(card('本地转发映射'), '停止').click();
  await button(entry(sshd.config.port), '启动').waitFor();

  const socket = new WebSocket(`ws://127.0.0.1:${await startForward(webPort, '透明转发')}`);
  const [greeting] = await once(socket, 'message');
  expect(String(greeting)).toBe('你好');
  const closed = once(socket, 'close');
  await button(entry(webPort), '编辑').click();
  await app.dialog('编辑白名单').locator('.el-switch').last().click();
  await app.button('保存').click();
  await closed;
  await expect.poll(() => button(entry(webPort), '启动').isDisabled()).toBe(true);
});

test("a late switch stops the forward of the node of the press, and leaves the other node's row alone", async () => {
  const { id } = shop.relayline.allow(8080);
  blog.relayline.allow(8080, { name: '博客后台' }).id = id;
  for (const nodeId of [1, 2])
    await app.page.evaluate((forward) => api.relaylineStart(forward), {
      localPort: await freePort(),
      nodeId,
      remotePort: 8080,
    });
  // The status alone counts, whatever the body.
  shop.answer('PUT /relayline/api/whitelist/:id', ({ response }) => response.writeHead(204).end());
  await openForwards();
  const held = shop.faults.hold(`/relayline/api/whitelist/${id}`);
  await entry(8080).locator('.el-switch').click();
  await app.pickNode('博客');
  await app.shows('博客后台');
  await held.release();
  await expect.poll(running).toMatchObject([{ nodeId: 2 }]);
  await app.settled();
  expect(await entry(8080).getByRole('switch').getAttribute('aria-checked')).toBe('true');

  blog.faults.set('/relayline', { missing: true });
  await button(card('被控白名单管理'), '刷新').click();
  await app.shows('加载白名单失败: 查询失败');
  expect(await entry(8080).count()).toBe(0);
});

test('the console quits with connections open, and stops its forwards first', async () => {
  const remotePort = await serve(createServer((_request, response) => response.flushHeaders()));
  shop.relayline.allow(remotePort);
  for (const mode of ['proxy', 'tunnel'] as const) {
    const forward = { localPort: await freePort(), nodeId: 1, remotePort, mode };
    await app.page.evaluate((forward) => api.relaylineStart(forward), forward);
    const client = connect(forward.localPort, '127.0.0.1').on('error', () => {});
    client.write('GET / HTTP/1.1\r\nHost: localhost\r\n\r\n');
    await once(client, 'data');
  }
  const stops = (await running()).map(({ localPort }) => `转发已停止: 127.0.0.1:${localPort}`);
  await closeWindow(app.page);
  expect(await app.exited).toBe(0);
  expect(app.log().map(({ content }) => content)).toEqual(expect.arrayContaining(stops));
});
