import { flushPromises } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { effectScope, ref } from 'vue';
import { useTaskQueue } from './useTaskQueue';

test('a task that was seen to end stays ended while another is looked at', async () => {
  const listed = (id: string, status: string, createdAt: string) => ({ id, status, createdAt });
  vi.stubGlobal('api', {
    taskList: async () => [listed('old', 'completed', '2026-12-01'), listed('new', 'running', '2026-12-02')],
    taskDetail: async (id: string) => ({ id, status: 'completed' }),
  });
  const scope = effectScope();
  const { tasks, selected, select, following } = scope.run(() => useTaskQueue(ref('0')))!;
  await flushPromises();
  expect(selected.value?.id).toBe('new');
  expect(following.value).toBe(false);

  select('old');
  await flushPromises();
  expect(tasks.value.map(({ id, status }) => [id, status])).toEqual([
    ['new', 'completed'],
    ['old', 'completed'],
  ]);
  scope.stop();
});
