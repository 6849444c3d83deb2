/*
 * Walks one useL2Ready instance through its states, with the settings and the L2 request stubbed.
 * Each check reads the settings first and asks the master only when they say it is configured. The
 * steps build on each other, so their order matters.
 */
import { expect, test, vi } from 'vitest';
import { stubApi } from '@test/stub-api';
import { useL2Ready } from './useL2Ready';

const l2GetConfig = vi.fn();
const l2Http = vi.fn();
stubApi({ l2GetConfig, l2Http });

test('only an L2 master that is set up and answers 200 is online', async () => {
  const { status, check } = useL2Ready();
  const found = async () => {
    await check();
    return status.value;
  };
  expect(status.value).toBe('loading');

  l2GetConfig.mockRejectedValueOnce(new Error('settings unreadable'));
  expect(await found()).toBe('not-configured');
  l2GetConfig.mockResolvedValueOnce({ configured: false });
  expect(await found()).toBe('not-configured');
  // Covers both checks above, so it must stay before the first configured one.
  expect(l2Http).not.toHaveBeenCalled();

  l2GetConfig.mockResolvedValue({ configured: true });
  l2Http.mockResolvedValueOnce({ status: 200, headers: {}, body: { version: '3.8.0' } });
  expect(await found()).toBe('online');
  l2Http.mockResolvedValueOnce({ status: 401, headers: {}, body: null });
  expect(await found()).toBe('offline');
  l2Http.mockRejectedValueOnce(new Error('请求 L2 超时'));
  expect(await found()).toBe('offline');
});
