/*
 * Pins the message with which saving the policy, sending a test mail and clearing the mail account
 * reject. Each row pairs a request with a stubbed reply: a refusal has a status and perhaps a
 * message, while a silence rejects without any reply.
 */
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { clearSmtp, saveAlertPolicy, sendTestMail } from './api';
import { completePolicy } from './policy';

const l2Http = vi.fn();
stubApi({ l2Http });

const save = () => saveAlertPolicy(completePolicy());
const refusal = (status: number, message?: string) => async () => ({
  status,
  body: { success: false, message },
});
/**
 * With no status to read, the expected message is the action's prefix followed by this text.
 */
const silence = () => Promise.reject(new Error('请求 L2 超时'));

test.each([
  ['收件人过多', save, refusal(400, '收件人过多')],
  ['保存失败', save, refusal(200)],
  ['保存失败: 请求 L2 超时', save, silence],
  ['邮件队列已满，请稍后重试', sendTestMail, refusal(503, 'queue full')],
  ['发送失败', sendTestMail, refusal(200)],
  ['请求失败: 请求 L2 超时', sendTestMail, silence],
  ['清除失败', clearSmtp, refusal(500)],
])('a failure reads "%s"', async (message, request, reply) => {
  l2Http.mockImplementation(reply);
  await expect(request()).rejects.toMatchObject({ message });
});
