/*
 * Drives startOnlineUpdate through a stubbed HTTP transport, from the certificate texts to the
 * task id or the error. Each test sets the transport's reply first, then starts an update for node
 * 5 and looks at the request or the rejection.
 */
import { expect, test, vi } from 'vitest';
import { agent } from '@/lib/agent';
import { stubApi } from '@test/stub-api';
import { startOnlineUpdate } from './onlineUpdate';

const transportHttp = vi.fn();
stubApi({ transportHttp });

const texts = { unreachable: '请求被控失败', unsupported: '不支持在线更新' };
const start = () => startOnlineUpdate(agent(5), { cert: '证书', key: 'key', caCert: 'ca' }, texts);

test('sends the certificate and answers the task', async () => {
  // The Chinese certificate text matters here: btoa refuses characters above 255, so it passes
  // only when encoded as UTF-8 first.
  transportHttp.mockResolvedValue({ status: 200, body: { success: true, data: { taskId: 't1' } } });
  expect(await start()).toBe('t1');
  const [node, { path, body }] = transportHttp.mock.lastCall!;
  expect([node, path, JSON.parse(body)]).toEqual([
    5,
    '/update',
    { certPemB64: '6K+B5Lmm', certKeyB64: 'a2V5', caPemB64: 'Y2E=' },
  ]);
});

test.each([
  [{ status: 200, body: { success: true, data: {} } }, '未收到任务ID'],
  [{ status: 200, body: { success: false, message: '磁盘已满' } }, '磁盘已满'],
  [{ status: 500, body: null }, 'HTTP 500'],
  [{ status: 404, body: 'NDA0' }, '不支持在线更新'],
])('tells why %j is no update', async (reply, reason) => {
  transportHttp.mockResolvedValue(reply);
  await expect(start()).rejects.toThrow(reason);
});
