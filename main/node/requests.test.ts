import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { database } from '../core/database';
import { onSharedChange } from '../core/sync-changes';
import { setMode } from '../core/sync-mode';
import { upsert } from '../service-credential/store';
import { registerNodeIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

const changes: string[] = [];
const node = { id: 5, type: '1', address: '10.0.0.5:3008', remark: ' 上海 ' };

beforeAll(async () => {
  await database.init();
  registerNodeIpc();
  onSharedChange((reason) => changes.push(reason));
});
beforeEach(() => {
  setMode('standalone');
  database.run('DELETE FROM nodes');
  changes.length = 0;
});

test('a node is added, changed and taken off the list together with its service passwords', async () => {
  await request('nodeAdd', { ...node, id: 7, type: 4 });
  const added = await request('nodeAdd', node);
  expect(added).toMatchObject({ ...node, remark: '上海', version: '' });
  await expect(request('nodeAdd', { ...node, id: '05' })).rejects.toThrow('节点ID "05" 已存在，请使用其他ID');

  const change = { id: 5, field: 'address', value: ' [2001:db8::5]:3008 ' };
  expect(await request('nodeUpdate', change)).toMatchObject({ address: '[2001:db8::5]:3008' });
  expect(await request('nodeTypes')).toEqual([
    { id: 5, type: '1', address: '[2001:db8::5]:3008', remark: '上海' },
    { id: 7, type: '4', address: '10.0.0.5:3008', remark: '上海' },
  ]);

  upsert(5, 'redis', 'redis7', 'secret');
  upsert(7, 'redis', 'redis7', 'secret');
  expect(await request('nodeDelete', 5)).toEqual({ success: true });
  expect(await request('nodeGet', 5)).toBeNull();
  expect(database.findAll('service_credentials')).toMatchObject([{ nodeId: 7 }]);
  expect(changes).toEqual(['节点新增', '节点新增', '节点更新', '节点删除']);
});

test.each([
  [{ id: null }, '缺少参数 id'],
  [{ id: '' }, '节点ID必须为正整数'],
  [{ id: 1.5 }, '节点ID必须为正整数'],
  [{ type: ' ' }, '缺少参数 type'],
  [{ type: 5 }, '参数 type 必须是以下之一: 1, 2, 3, 4'],
  [{ address: undefined }, '缺少参数 address'],
  [{ address: `${'a'.repeat(251)}:3008` }, 'address 长度不能超过 255 个字符'],
  [{ address: 'root@10.0.0.5:3008' }, 'address 不能包含特殊字符或空格'],
  [{ address: '10.0.0.5' }, 'address 必须是 host:port 格式'],
  [{ address: '10.0.0.5:65536' }, '端口必须是 1-65535'],
  [{ address: '10.0.0.5:0' }, '端口必须是 1-65535'],
  [{ remark: 'a'.repeat(256) }, 'remark长度不能超过255字符'],
  [{ remark: '<b>' }, `remark不能包含特殊字符 < > " ' &`],
])('refuses a node with %j', async (wrong, message) => {
  await expect(request('nodeAdd', { ...node, ...wrong })).rejects.toThrow(message);
  expect(await request('nodeList')).toEqual([]);
});

test.each([
  [{ id: 5 }, '缺少参数 field'],
  [{ id: 5, field: 'version', value: '1' }, '不允许更新的字段: version'],
  [{ id: 6, field: 'remark', value: '' }, '未找到指定 id 的记录'],
  [{ id: 5, field: 'type', value: '9' }, '参数 type 必须是以下之一'],
])('refuses the change %j', async (change, message) => {
  await request('nodeAdd', node);
  await expect(request('nodeUpdate', change)).rejects.toThrow(message);
});

test.each([
  ['10.0.0.5:3008', '10.0.0.5'],
  ['[2001:DB8:0::5]:3008', '2001:db8::5'],
  ['localhost:3008', '127.0.0.1'],
])('%s leads to %s', async (address, reached) => {
  await request('nodeAdd', { ...node, address });
  expect(await request('nodeAddresses', 5)).toContain(reached);
});

test('a replica shows its nodes and changes nothing, whatever it is asked', async () => {
  await request('nodeAdd', node);
  setMode('replica');
  for (const channel of ['nodeAdd', 'nodeUpdate', 'nodeDelete', 'nodeRegenCA', 'nodeGetCert'] as const)
    await expect(request(channel)).rejects.toThrow('副本端模式下不支持此操作，请在主端执行');
  expect(await request('nodeList')).toHaveLength(1);
});
