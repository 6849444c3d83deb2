import { flushPromises } from '@vue/test-utils';
import { expect, test } from 'vitest';
import { effectScope, ref } from 'vue';
import type { TaskRecord, TaskStatus } from '@bridge/task';
import { stubApi } from '@test/stub-api';
import { useTaskQueue } from './useTaskQueue';

const reply = (data: unknown) => ({ status: 200, headers: {}, body: { success: true, data } });

test('a task that was seen to end stays ended while another is looked at', async () => {
  const listed = (id: string, status: TaskStatus, createdAt: string) =>
    ({ id, status, createdAt }) as TaskRecord;
  stubApi({
    taskList: async () => [listed('old', 'completed', '2026-12-01'), listed('new', 'running', '2026-12-02')],
    taskDetail: async (id) => ({ id, status: 'completed' }) as TaskRecord,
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

test('tasks with one id on two nodes keep their own status, and a record without an id gets the selected one', async () => {
  stubApi({
    async transportHttp(nodeId, options) {
      const status = String(nodeId) === '7' ? 'failed' : 'running';
      if (options?.path === '/tasks') return reply([{ id: '1', status, createdAt: '' }]);
      return status === 'failed' ? reply({ status }) : new Promise(() => {});
    },
  });
  const target = ref('7');
  const scope = effectScope();
  const { tasks, detail } = scope.run(() => useTaskQueue(target))!;
  await flushPromises();
  expect.soft(detail.data.value).toEqual({ id: '1', status: 'failed' });

  target.value = '12';
  await flushPromises();
  expect(tasks.value).toMatchObject([{ id: '1', status: 'running' }]);
  scope.stop();
});
