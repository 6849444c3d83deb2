/*
 * Checks how a node's reply becomes a link, null or an error, with the HTTP transport stubbed.
 * Null is reserved for a 200 reply that reports success without data; other replies without a
 * usable link must reject with the prefixed reason.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { readL2Link } from './link';

const transportHttp = vi.fn();
stubApi({ transportHttp });

const reply = (status: number, body: unknown) => ({ status, headers: {}, body });
const link = { host: 'l2.test', port: 9443, enabled: true };

beforeEach(() => {
  transportHttp.mockReset().mockResolvedValue(reply(200, { success: true }));
});

test('a link counts without the success flag; having none takes the flag', async () => {
  expect(await readL2Link(7)).toBeNull();
  transportHttp.mockResolvedValue(reply(200, { data: link }));
  expect(await readL2Link(7)).toEqual(link);
});

// Outcomes are functions so that the rejected promise is created only when the request is made,
// not while the table is built, where nothing would handle it.
test.each([
  [() => reply(200, { success: false, message: '正在维护' }), '正在维护'],
  [() => reply(200, null), 'HTTP 200'],
  [() => reply(404, 'NDA0'), 'HTTP 404'],
  [() => reply(500, { success: true, data: link }), 'HTTP 500'],
  [() => Promise.reject(new Error('请求节点 7 超时')), '请求节点 7 超时'],
])('a node that does not tell its link is not said to have none (%#)', async (outcome, reason) => {
  transportHttp.mockImplementation(outcome);
  await expect(readL2Link(7)).rejects.toThrow(`读取被控 L2 配置失败: ${reason}`);
});
