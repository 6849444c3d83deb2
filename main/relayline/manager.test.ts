/*
 * Starts, stops and lists forwards through the relayline requests, against the node and the log
 * that withForwards provides. Besides refused arguments it covers ports in use, errors of the
 * system, two tunnel starts that overlap, and an agent that refuses or cannot be reached.
 */
import { createServer, Server } from 'node:net';
import { expect, test, vi } from 'vitest';
import { withForwards } from '../../test/forwards';
import { serve } from '../../test/peers/loopback';
import { freePort } from '../../test/peers/port';
import { request } from '../../test/request';

vi.mock('electron', () => import('../../test/electron-stub'));

const world = withForwards();
/**
 * There is no default for localPort, so a start with nothing given reports it as missing.
 */
const start = (forward: object) => request('relaylineStart', { nodeId: 1, remotePort: 80, ...forward });
const listed = async () => (await request('relaylineList')).data;

test.each([
  [{}, '缺少参数 本地端口'],
  [{ localPort: 0 }, '本地端口必须为 1-65535 的整数'],
  [{ localPort: 80.5 }, '本地端口必须为 1-65535 的整数'],
  [{ localPort: 8001, nodeId: -3 }, 'nodeId 必须为正整数'],
  [{ localPort: 8001, remotePort: 65536 }, '被控端口必须为 1-65535 的整数'],
  [{ localPort: 8001, mode: 'udp' }, 'mode 必须为 proxy 或 tunnel'],
])('refuses %o without a log line', async (forward, message) => {
  await expect(start(forward)).rejects.toThrow(message);
  expect(world.log).toEqual([]);
});

test('a port carries one forward at a time, and is free again after its stop or a failed start', async () => {
  const localPort = await freePort();
  // The unknown node is refused before anything listens, so the same port can be used right after.
  await expect(start({ localPort, nodeId: 9 })).rejects.toThrow('节点 9 不存在或无地址');
  await start({ localPort: String(localPort) });
  await expect(start({ localPort, mode: 'tunnel' })).rejects.toThrow(
    `本地端口 ${localPort} 已被其他转发占用`,
  );
  // This port is held by a server that the manager does not know, so the refusal comes from
  // listening and not from the manager's own list.
  const taken = await serve(createServer());
  await expect(start({ localPort: taken })).rejects.toThrow(`本地端口 ${taken} 被占用，请换一个端口`);
  expect(await listed()).toEqual([{ localPort, nodeId: 1, remotePort: 80, mode: 'proxy' }]);

  await request('relaylineStop', { localPort });
  await expect(request('relaylineStop', { localPort })).rejects.toThrow('未启用转发');
  expect(world.log.at(0)).toBe('启动转发失败(proxy): 节点 9 不存在或无地址');
  expect(world.log.at(-1)).toBe(`停止转发失败: 本地端口 ${localPort} 未启用转发`);
  // Succeeds only if the stop really gave the port back.
  await start({ localPort });
});

test('a port that the system reserves is refused in Chinese', async () => {
  const denied = Object.assign(new Error('listen EACCES: permission denied 127.0.0.1:80'), {
    code: 'EACCES',
  });
  vi.spyOn(Server.prototype, 'listen').mockImplementationOnce(function (this: Server) {
    // The error must come later: emitted at once, it would precede the listeners that the manager
    // attaches after listen returns, and would be thrown.
    setImmediate(() => this.emit('error', denied));
    return this;
  });
  await expect(start({ localPort: 80 })).rejects.toThrow('启动转发服务失败: 没有使用该端口的权限');
  expect(await listed()).toEqual([]);
});

test('of two tunnels started at once for a node, one fails and tells the agent nothing', async () => {
  const { node } = world;
  node.relayline.allow(80);
  node.relayline.allow(81);
  // Holding the agent's reply keeps the first start unfinished while the second is tried.
  const held = node.faults.hold('/relayline/api/tunnel');
  const localPort = await freePort();
  const first = start({ localPort, mode: 'tunnel' });
  await expect(start({ localPort: 1, remotePort: 81, mode: 'tunnel' })).rejects.toThrow(
    `节点 1 已有透明转发（本地端口 ${localPort}），每节点同时仅支持一条`,
  );
  // The first is not listed either, as it still waits for the agent.
  expect(await listed()).toEqual([]);
  await held.release();
  await first;
  // Port 81 is absent: the second start failed before the agent was called.
  expect(node.calls.map(({ body }) => body)).toEqual([{ port: 80 }]);
  // A proxy may run beside the tunnel of the same node.
  await start({ localPort: await freePort() });
  expect((await listed()).map(({ mode }) => mode)).toEqual(['tunnel', 'proxy']);
});

// The first row prepares nothing: the agent refuses port 80 because no test step has allowed it.
test.each([
  [() => {}, '端口 80 不在白名单中或未启用'],
  [() => world.node.faults.set('/', { missing: true }), '被控版本过低，不支持透明转发，请先升级被控端'],
  [() => world.node.faults.set('/', { refuse: '', status: 500 }), '配置透明端口失败（HTTP 500）'],
  [() => world.node.faults.set('/', { cut: true }), '无法连接被控节点: 连接中断'],
  [() => world.node.stop(), '无法连接被控节点: 连接被拒绝'],
])('a tunnel that the agent does not take is not started (%#)', async (prepare, message) => {
  await prepare();
  await expect(start({ localPort: await freePort(), mode: 'tunnel' })).rejects.toThrow(message);
  expect(await listed()).toEqual([]);
});
