import { flushPromises } from '@vue/test-utils';
import { expect, onTestFinished, test } from 'vitest';
import { effectScope } from 'vue';
import type { TaskProgressEvent, TaskRecord, TaskStatus, TaskSummary } from '@bridge/task';
import { stubApi } from '@test/stub-api';
import { useDownloads } from './useDownloads';

const task = (id: string, status: TaskStatus, type = 'download') => ({ id, status, type }) as TaskSummary;

/** The page's state, with loads that wait for their reply. */
function mountDownloads() {
  const loads: ((tasks: TaskSummary[]) => void)[] = [];
  let listener: (event: TaskProgressEvent) => void;
  stubApi({
    taskList: () => new Promise((resolve) => loads.push(resolve)),
    taskDetail: async (id) => ({ data: { savePath: `/saved/${id}` } }) as unknown as TaskRecord,
    taskOnProgress(given) {
      listener = given;
      return () => {};
    },
  });
  const scope = effectScope();
  onTestFinished(() => scope.stop());
  return {
    ...scope.run(useDownloads)!,
    loads,
    async reply(load: number, ...tasks: TaskSummary[]) {
      loads[load]!(tasks);
      await flushPromises();
    },
    send: (taskId: string, status: TaskStatus, rest: Partial<TaskProgressEvent> = {}) =>
      listener({ taskId, status, progress: 10, message: '', ...rest }),
  };
}

test('lists only downloads, newest first, and the completed ones with their files', async () => {
  const { downloads, reply } = mountDownloads();
  await reply(
    0,
    task('old', 'completed', 's3-download'),
    task('up', 'completed', 's3-upload'),
    task('new', 'failed'),
  );
  expect(downloads.value.map(({ id, savePath }) => [id, savePath])).toEqual([
    ['new', undefined],
    ['old', '/saved/old'],
  ]);
});

test('an upload reloads the list once, without the mask', async () => {
  const { list, loads, reply, send } = mountDownloads();
  await reply(0, task('listed', 'running'));
  send('listed', 'running');
  send('up', 'running');
  expect(list.loading.value).toBe(false);
  await reply(1, task('up', 'running', 's3-upload'));
  send('up', 'running');
  send('up', 'completed');
  expect(loads).toHaveLength(2);
});

test('a download that ends during the load that first lists it shows as ended', async () => {
  const { downloads, reply, send } = mountDownloads();
  send('quick', 'running');
  send('quick', 'completed', { savePath: '/saved/file' });
  await reply(1, task('quick', 'running'));
  await reply(0);
  expect(downloads.value).toMatchObject([{ id: 'quick', status: 'completed', savePath: '/saved/file' }]);
});

test('an older event does not revive a row that a load found ended', async () => {
  const { list, downloads, reply, send } = mountDownloads();
  await reply(0, task('file', 'running'));
  send('file', 'running');
  void list.load();
  await reply(1, task('file', 'cancelled'));
  expect(downloads.value).toMatchObject([{ status: 'cancelled' }]);
});
