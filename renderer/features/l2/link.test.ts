import { beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { linkNodeToL2, readL2Link } from './link';

const l2Http = vi.fn();
const transportHttp = vi.fn();
stubApi({
  l2Http,
  transportHttp,
  l2GetConfig: async () => ({
    configured: true,
    host: 'l2.test',
    mtlsPort: 8443,
    agentPort: 9443,
    updatedAt: '',
  }),
});

const reply = (status: number, body: unknown) => ({ status, headers: {}, body });
const link = { host: 'l2.test', port: 9443, enabled: true };

beforeEach(() => {
  transportHttp.mockReset().mockResolvedValue(reply(200, { success: true }));
  l2Http.mockReset().mockResolvedValue(reply(200, { success: true, key: 'new-key' }));
});

test('a link counts without the success flag; having none takes the flag', async () => {
  expect(await readL2Link(7)).toBeNull();
  transportHttp.mockResolvedValue(reply(200, { data: link }));
  expect(await readL2Link(7)).toEqual(link);
});

test.each([
  [() => reply(200, { success: false, message: '正在维护' }), '正在维护'],
  [() => reply(200, null), 'HTTP 200'],
  [() => reply(404, 'NDA0'), 'HTTP 404'],
  [() => reply(500, { success: true, data: link }), 'HTTP 500'],
  [() => Promise.reject(new Error('请求节点 7 超时')), '请求节点 7 超时'],
])('a node that does not tell its link keeps its key: case %#', async (outcome, reason) => {
  transportHttp.mockImplementation(outcome);
  await expect(readL2Link(7)).rejects.toThrow(`读取被控 L2 配置失败: ${reason}`);
  await expect(linkNodeToL2(7)).rejects.toThrow(`下发失败: ${reason}`);
  expect(l2Http).not.toHaveBeenCalled();
});

test('the node gets the port for agents, and its id as a text', async () => {
  await linkNodeToL2(7);
  expect(l2Http.mock.lastCall![0]).toMatchObject({ path: '/key/generate', body: '{"node_id":"7"}' });
  expect(transportHttp.mock.lastCall).toMatchObject([
    7,
    { method: 'PUT', body: '{"host":"l2.test","port":9443,"node_id":"7","agent_key":"new-key"}' },
  ]);
});

test.each([
  [{ success: false, message: '数据库忙' }, '下发失败: 数据库忙'],
  [{ success: false }, '下发失败: 生成密钥失败'],
  [{ success: true }, '下发失败: 生成密钥失败，L2 没有返回密钥'],
])('without a key nothing is written to the node: %j', async (body, message) => {
  l2Http.mockResolvedValue(reply(200, body));
  await expect(linkNodeToL2(7)).rejects.toThrow(message);
  expect(transportHttp.mock.calls.map(([, { method }]) => method)).toEqual(['GET']);
});

test('the write counts only with status 200', async () => {
  transportHttp.mockResolvedValueOnce(reply(200, { success: true }));
  transportHttp.mockResolvedValueOnce(reply(201, { success: true }));
  await expect(linkNodeToL2(7)).rejects.toThrow('下发失败: HTTP 201');
});

test('a node gets one key at a time', async () => {
  await Promise.all([linkNodeToL2(7), linkNodeToL2(7), linkNodeToL2(8)]);
  await linkNodeToL2(7);
  expect(l2Http.mock.calls.map(([{ body }]) => JSON.parse(body).node_id)).toEqual(['7', '8', '7']);
});
