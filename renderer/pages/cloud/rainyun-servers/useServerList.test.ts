import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { effectScope, type EffectScope } from 'vue';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import { useServerList } from './useServerList';

const rainyunServerList = vi.fn();
stubApi({ rainyunServerList });
const warning = vi.spyOn(toast, 'warning').mockImplementation(() => {});
const error = vi.spyOn(toast, 'error').mockImplementation(() => {});
const REPLY = { total: 41, records: [{ ID: 1 }] };

let scope: EffectScope;
const start = (credentialId?: number) => scope.run(() => useServerList(credentialId))!;
const lastQuery = () => rainyunServerList.mock.lastCall![0];

beforeEach(() => {
  vi.useFakeTimers();
  vi.clearAllMocks();
  rainyunServerList.mockResolvedValue(REPLY);
  scope = effectScope();
});
afterEach(() => {
  scope.stop();
  vi.useRealTimers();
});

test('the refresh keeps page and search; another credential begins anew, with its own count', async () => {
  const list = start(3);
  list.search({ type: 'tag', keyword: '官网' });
  list.turnTo(2);
  await vi.advanceTimersByTimeAsync(50_000);
  expect(rainyunServerList).toHaveBeenCalledTimes(4);
  expect(lastQuery()).toEqual({ credentialId: 3, page: 2, pageSize: 20, searchType: 'tag', keyword: '官网' });

  list.handleCredentialChange(4);
  expect(list.source.data.value).toBeUndefined();
  await vi.advanceTimersByTimeAsync(29_000);
  expect(rainyunServerList).toHaveBeenCalledTimes(5);
  expect(lastQuery()).toEqual({ credentialId: 4, page: 1, pageSize: 20, searchType: 'id', keyword: '' });

  scope.stop();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(rainyunServerList).toHaveBeenCalledTimes(5);
});

test('a failed refresh warns and keeps the cards; a failed turn of the page takes them away', async () => {
  const list = start(3);
  rainyunServerList.mockRejectedValue(new Error('请求雨云超时'));
  await vi.advanceTimersByTimeAsync(30_000);
  expect(warning.mock.calls).toEqual([['自动刷新失败：请求雨云超时']]);
  expect(list.source.data.value).toBe(REPLY);

  list.turnTo(2);
  await vi.advanceTimersByTimeAsync(0);
  expect(error.mock.calls).toEqual([['请求雨云超时']]);
  expect(list.source.data.value).toBeUndefined();

  rainyunServerList.mockResolvedValue(REPLY);
  await vi.advanceTimersByTimeAsync(30_000);
  expect(list.source.data.value).toBe(REPLY);
});
