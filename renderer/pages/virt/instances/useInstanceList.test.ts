/*
 * Runs the instance list against a stubbed transport and faked time, to check when it reads, keeps
 * or drops its data, and shows a toast. openList starts the composable in an effect scope, which
 * ends its watchers with the test, and lets the first reads settle. A test then queues single
 * answers in front of the default good ones.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest';
import { effectScope, ref } from 'vue';
import { toast } from '@/lib/feedback';
import { stubApi } from '@test/stub-api';
import { useInstanceList } from './useInstanceList';

const reply = (body: unknown, status = 200) => ({ status, headers: {}, body });
const good = (data: unknown) => reply({ success: true, data });

const readEnv = vi.fn(async () => good({ ready: true }));
const readList = vi.fn(async () => good({ instances: [{ name: 'web' }] }));
// Any request but the environment check counts as a list read, so an uncalled readList proves that
// nothing else was requested.
stubApi({ transportHttp: (_node, request) => (request?.path === '/virt/env' ? readEnv() : readList()) });
const errorToast = vi.spyOn(toast, 'error').mockImplementation(() => undefined);
vi.useFakeTimers();
// Forgets the recorded calls but keeps the implementations, so the toast stays muted between
// tests.
afterEach(() => vi.clearAllMocks());

async function openList() {
  const scope = effectScope();
  onTestFinished(() => scope.stop());
  const list = scope.run(() => useInstanceList(ref('1')))!;
  // Moves the clock by nothing, but lets pending promises run.
  await vi.advanceTimersByTimeAsync(0);
  return list;
}

test.each([
  ['a refusal', reply({ success: false }, 404), []],
  ['a reply that is no JSON', reply('NDA0', 404), [['获取虚拟化环境失败']]],
])('%s to the check means not ready, and nothing more is read', async (_case, answer, toasts) => {
  readEnv.mockResolvedValueOnce(answer);
  const { envChecked, envReady, instances } = await openList();
  // Even a direct read must stay silent, because the list's source is an empty id until the
  // environment is ready. The minute that follows spans two poll intervals.
  await instances.loadQuietly();
  await vi.advanceTimersByTimeAsync(60_000);

  expect([envChecked.value, envReady.value]).toEqual([true, false]);
  expect(errorToast.mock.calls).toEqual(toasts);
  expect(readList).not.toHaveBeenCalled();
});

test('the poll keeps the list through a missed read, drops it on a refusal and goes on, all without a toast', async () => {
  const { instances } = await openList();
  async function afterPoll() {
    await vi.advanceTimersByTimeAsync(30_000);
    return [instances.data.value?.length, instances.error.value];
  }

  readList.mockRejectedValueOnce(new Error('请求节点 1 超时'));
  expect(await afterPoll()).toEqual([1, '']);
  // A reply with success: false is a refusal, unlike the rejected request before it. It empties
  // the list, and only then does the composable let the error through. The third poll gets the
  // default reply again.
  readList.mockResolvedValueOnce(reply({ success: false, message: 'Incus 没有应答' }));
  expect(await afterPoll()).toEqual([undefined, 'Incus 没有应答']);
  expect(await afterPoll()).toEqual([1, '']);
  expect(errorToast).not.toHaveBeenCalled();
});
