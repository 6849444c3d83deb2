import { writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { startFleet } from '../../test/peers/fleet/in-process';
import type { FleetPeer } from '../../test/peers/fleet/peer';
import { taskManager } from '../task/manager';
import { batchDeployConfig, normalizeNodeIds } from './batch-deployment';
import { l2Request } from './channel';
import { uploadContent } from './content-upload';
import { linkOneNode } from './link';

vi.mock('electron', () => import('../../test/electron-stub'));

let fleet: Awaited<ReturnType<typeof startFleet>>;
let master: FleetPeer;
let nodes: FleetPeer[];
beforeAll(async () => {
  fleet = await startFleet();
  nodes = [await fleet.startNode(3), await fleet.startNode(7)];
});
afterAll(() => fleet.stop());

async function outcome(taskId: string) {
  const task = taskManager.getTask(taskId)!;
  await expect.poll(() => task.status).not.toBe('running');
  const { status, message, logs } = task;
  return { status, message, logs: logs.map((entry) => entry.message) };
}

test('nothing reaches an L2 master that nobody has named', async () => {
  await expect(l2Request({})).rejects.toThrow('未配置 L2 主控，请先在设置中配置');
  await expect(uploadContent({ siteId: 1, filePath: '/a.zip' })).rejects.toThrow('未配置 L2 主控');
  expect(() => batchDeployConfig({ nodeIds: [3] })).toThrow('未配置 L2 主控，请先在设置中配置');
  master = await fleet.startL2();
  expect((await l2Request({ path: '/version' })).status).toBe(200);
});

test('takes every valid node id once', () => {
  expect(normalizeNodeIds([3, '3', 0, -1, 'x', 7])).toEqual([3, 7]);
  expect(() => normalizeNodeIds('3')).toThrow('参数 nodeIds 必须是数组');
  expect(() => normalizeNodeIds([])).toThrow('参数 nodeIds 不能为空');
  expect(() => normalizeNodeIds(Array(501).fill(3))).toThrow('参数 nodeIds 数量不能超过 500');
  expect(() => normalizeNodeIds(['x'])).toThrow('参数 nodeIds 中没有有效的节点 ID');
});

test('nodes learn one after the other where to report; a failed one stops nobody', async () => {
  const taskId = batchDeployConfig({ nodeIds: [3, 5, 7] });
  expect(() => batchDeployConfig({ nodeIds: [3] })).toThrow(`（${taskId.slice(0, 8)}）`);
  const { status, message, logs } = await outcome(taskId);
  expect([status, message]).toEqual(['completed', '成功 2 个，失败 1 个（共 3）']);
  expect(logs).toEqual([
    '开始批量下发，共 3 个节点',
    '[1/3] 节点 3 (新增) ✓ 成功',
    '[2/3] 节点 5 ✗ 探活失败: 节点 5 不存在或无地址',
    '[3/3] 节点 7 (新增) ✓ 成功',
    '──── 汇总 ────',
    '成功 2 个，失败 1 个（共 3）',
    '失败节点: 5(探活失败: 节点 5 不存在或无地址)',
  ]);
  expect(nodes[1]!.calls.at(-1)).toMatchObject({
    method: 'PUT',
    body: { host: '127.0.0.1', port: master.port, node_id: '7', agent_key: expect.any(String) },
  });

  master.faults.set('/key/generate', { refuse: '密钥已满' });
  const second = await outcome(batchDeployConfig({ nodeIds: [3] }));
  master.faults.clear();
  expect(second).toMatchObject({ status: 'failed', message: '成功 0 个，失败 1 个（共 1）' });
  expect(second.logs).toContain('[1/1] 节点 3 ✗ 密钥已满');
});

test('a single link and a batch never give a node two keys', async () => {
  const keys = () => master.calls.filter(({ path }) => path === '/key/generate').length;
  const before = keys();
  const late = nodes[0]!.faults.hold('/l2/config');
  const single = linkOneNode(3).catch(String);
  const batch = outcome(batchDeployConfig({ nodeIds: [3] }));
  await late.reached;
  await late.release();
  expect(await single).toBeUndefined();
  expect((await batch).logs).toContain('[1/1] 节点 3 (更新) ✓ 成功');
  expect(keys()).toBe(before + 1);
});

test.each([
  ['node', '/l2/config', { missing: true }, '节点应答异常 HTTP 404'],
  ['master', '/key/generate', { refuse: '密钥已满' }, '密钥已满'],
] as const)(
  'a refusing %s ends a single link before the node is changed',
  async (who, path, fault, message) => {
    const peer = who === 'node' ? nodes[0]! : master;
    peer.faults.set(path, fault);
    nodes[0]!.calls.length = 0;
    await expect(linkOneNode(3)).rejects.toThrow(message);
    expect(nodes[0]!.calls.map(({ method }) => method)).toEqual(['GET']);
    peer.faults.clear();
  },
);

test('a cancelled batch ends after the node it is at', async () => {
  nodes[0]!.faults.set('/l2/config', { delay: 200 });
  const taskId = batchDeployConfig({ nodeIds: [3, 7] });
  taskManager.cancelTask(taskId);
  await expect.poll(() => taskManager.getTask(taskId)!.logs.at(-1)!.message).toBe('未处理 1 个（用户取消）');
  expect(taskManager.getTask(taskId)!.status).toBe('cancelled');
  nodes[0]!.faults.clear();
});

test('a site gets the content of a zip file, or the task says why not', async () => {
  const filePath = join(app.getPath('userData'), 'site.zip');
  writeFileSync(filePath, `PK${'x'.repeat(1_500_000)}`);
  master.sites.add({ id: 4 });
  const upload = async () => outcome(await uploadContent({ siteId: 4, filePath }));

  expect(await upload()).toMatchObject({
    status: 'completed',
    logs: ['文件大小: 1.43MB', 'L2 返回: 上传成功'],
  });
  expect(master.calls.at(-1)).toMatchObject({
    method: 'PUT',
    path: '/caddy/sites/4/content',
    headers: { 'content-type': 'application/zip', 'content-length': '1500002' },
  });

  master.faults.set('/caddy', { refuse: '站点不存在' });
  expect(await upload()).toMatchObject({ status: 'failed', message: '站点不存在' });
  master.faults.set('/caddy', { missing: true });
  expect(await upload()).toMatchObject({
    status: 'failed',
    message: 'L2 返回 HTTP 404: 404 page not found\n',
  });
  master.faults.clear();
  await expect(uploadContent({ siteId: 4, filePath: '/nowhere.zip' })).rejects.toThrow('本机文件不存在');
});
