import { readFileSync, truncateSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { TransportWsEvent } from '@bridge/transport';
import { openApp, type App } from './app';
import { fleetOf } from './peers/fleet/in-application';
import type { FleetPeer } from './peers/fleet/peer';

let app: App;
let fleet: ReturnType<typeof fleetOf>;
let node: FleetPeer;
beforeAll(async () => {
  app = await openApp();
  fleet = fleetOf(app.page);
  node = await fleet.startNode(1);
});
afterAll(async () => {
  await fleet.stop();
  await app.close();
});

/** What a page's call was refused with. */
const failure = (call: Promise<unknown>) =>
  call.then(
    () => 'no failure',
    (error: Error) => error.message,
  );

test('a page asks a node, and hears and logs why it cannot', async () => {
  const reply = await app.page.evaluate(() => api.transportHttp(1, { path: '/version' }));
  expect(reply).toMatchObject({ status: 200, body: { product: 'node' } });
  expect(await failure(app.page.evaluate(() => api.transportHttp(0)))).toContain('nodeId 必须为正整数');
  expect(await failure(app.page.evaluate(() => api.transportHttp(9)))).toContain('节点 9 不存在或无地址');
  expect(app.log()).toContainEqual(
    expect.objectContaining({
      title: '传输通道',
      content: 'HTTP请求失败 节点 9: 节点 9 不存在或无地址',
    }),
  );
});

test('a page talks to a shell of the node', async () => {
  const heard = await app.page.evaluateHandle(() => {
    const events: TransportWsEvent[] = [];
    api.wsOnEvent((event) => {
      events.push(event);
      if (event.event === 'open') api.wsSend(event.connId, 'echo $((6*7))\nexit\n');
    });
    api.wsOpen(1, '/terminal/ws?rows=24&cols=80');
    return events;
  });
  await expect.poll(async () => (await heard.jsonValue()).at(-1)?.event).toBe('close');
  const events = await heard.jsonValue();
  expect(events[0]).toMatchObject({ event: 'created', nodeId: 1 });
  expect(events.map((event) => (event.event === 'message' ? event.data : '')).join('')).toContain('42\r\n');
});

test('one upload runs at a time, until it is cancelled', async () => {
  const large = join(app.profile, 'large');
  writeFileSync(large, '');
  truncateSync(large, 4 * 1024 ** 3);
  const first = failure(
    app.page.evaluate((localPath) => api.uploadFile(1, { localPath, name: 'large' }), large),
  );
  const second = () => app.page.evaluate((localPath) => api.uploadFile(1, { localPath, name: 'b' }), large);
  await expect.poll(() => node.calls.at(-1)?.path).toContain('/file/upload');
  expect(await failure(second())).toContain('已有上传任务进行中，请先取消');
  expect(await app.page.evaluate(() => api.uploadCancel())).toBe(true);
  expect(await first).toContain('文件上传失败: 上传已取消');
  expect(await app.page.evaluate(() => api.uploadCancel())).toBe(false);

  const small = join(app.profile, '小文件');
  writeFileSync(small, '你好');
  await app.page.evaluate((localPath) => api.uploadFile(1, { localPath, path: '/', name: '小文件' }), small);
  expect(readFileSync(join(node.root, '小文件'), 'utf8')).toBe('你好');
});

test('the L2 master is reached where the operator says', async () => {
  expect(await app.page.evaluate(() => api.l2GetConfig())).toEqual({ configured: false });
  expect(await failure(app.page.evaluate(() => api.l2GetCert()))).toContain(
    '未配置 L2 主控，请先保存地址信息',
  );
  const master = await fleet.startL2();
  expect(await app.page.evaluate(() => api.l2Http({ path: '/version' }))).toMatchObject({ status: 200 });

  const zip = join(app.profile, 'site.zip');
  app.answerDialogs(zip);
  expect(await app.page.evaluate(() => api.l2SelectZip())).toEqual({ canceled: false, filePaths: [zip] });

  await app.page.evaluate(() => api.l2Clear());
  expect(await app.page.evaluate(() => api.l2Status())).toEqual({ configured: false });
  expect(await failure(app.page.evaluate(() => api.l2Http()))).toContain('未配置 L2 主控，请先在设置中配置');
  expect(master.calls).toHaveLength(1);
});
