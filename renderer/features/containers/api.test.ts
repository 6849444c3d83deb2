import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { cleanContainerLog, readContainerLog } from './api';

const transportHttp = vi.fn();
stubApi({ transportHttp });

test.each([
  [readContainerLog, 200, { success: false }, '获取容器日志失败'],
  [readContainerLog, 500, { message: '引擎无响应' }, '引擎无响应'],
  [readContainerLog, 502, 'YmFkIGdhdGV3YXk=', 'HTTP 502'],
  [cleanContainerLog, 405, '', '当前被控版本较低'],
  [cleanContainerLog, 404, {}, 'HTTP 404'],
])('a failed log request names its reason (%#)', async (send, status, body, message) => {
  transportHttp.mockResolvedValue({ status, headers: {}, body });
  await expect(send('1', 'web')).rejects.toThrow(message);
});
