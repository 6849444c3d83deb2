import { flushPromises } from '@vue/test-utils';
import { expect, test, vi } from 'vitest';
import { effectScope, nextTick, shallowRef } from 'vue';
import type { UploadFileOptions } from '@bridge/transport';
import { stubApi } from '@test/stub-api';
import type { FileTarget } from '../api';
import { useUploadList } from './useUploadList';
import { useUploadRun } from './useUploadRun';

const toasts = vi.hoisted(() => [] as string[]);
vi.mock('@/lib/feedback', async (original) => {
  const show = (text: string) => toasts.push(text);
  const toast = { success: show, warning: show, error: show };
  return { ...(await original<object>()), toast, confirmed: async () => true };
});

function setUp(path = '/www') {
  toasts.length = 0;
  const node = {
    existing: [] as string[],
    check: vi.fn(async (files: FileTarget[]): Promise<object> => {
      const data = files.map((file) => ({ ...file, exists: node.existing.includes(file.name) }));
      return { success: true, data };
    }),
    upload: vi.fn<(nodeId: number, file: UploadFileOptions) => Promise<{ success: boolean }>>(async () => ({
      success: true,
    })),
    closing: vi.fn<(loss: string) => void>(),
  };
  stubApi({
    transportHttp: async (_nodeId, options) => {
      const body = await node.check(JSON.parse(options!.body as string).files);
      return { status: 200, headers: {}, body };
    },
    uploadFile: node.upload,
    uploadCancel: async () => true,
    uploadOnProgress: () => () => {},
    windowAskOnClose: node.closing,
  });
  const folder = shallowRef({ nodeId: '1', path });
  const list = useUploadList(() => folder.value);
  const run = effectScope().run(() => useUploadRun(() => folder.value, list, vi.fn()))!;
  return {
    node,
    folder,
    list,
    ...run,
    add: (...paths: string[]) =>
      list.processFiles(paths.map((relativePath) => ({ relativePath, localPath: relativePath, size: 1 }))),
    sent: () => node.upload.mock.calls.map(([nodeId, { path, name }]) => `${nodeId} ${path} ${name}`),
    states: () => list.fileList.value.map(({ status }) => status),
  };
}

function held<Result>() {
  let release!: (result: Result) => void;
  return { reply: new Promise<Result>((resolve) => (release = resolve)), release };
}

const UNDECIDED = '请先处理所有重名文件的覆盖选项';

test.each([
  ['/', ['1  a.txt', '1 site/img a.png']],
  ['www', ['1 /www a.txt', '1 /www/site/img a.png']],
])('files added in "%s" go to %j', async (path, targets) => {
  const { add, startUpload, sent } = setUp(path);
  add('a.txt', 'site/img/a.png');
  await startUpload();
  expect(sent()).toEqual(targets);
});

test('a start waits for the check under way', async () => {
  const { node, add, startUpload, sent } = setUp();
  const check = held<object>();
  node.check.mockReturnValueOnce(check.reply);
  add('a');
  const started = startUpload();
  await flushPromises();
  check.release({ success: true, data: [{ path: '/www', name: 'a', exists: true }] });
  await started;
  expect([sent(), toasts]).toEqual([[], [UNDECIDED]]);
});

test('a refused check has no result: the start repeats it, and sends nothing without one', async () => {
  const { node, list, add, startUpload, sent } = setUp();
  node.check.mockResolvedValueOnce({ success: false }).mockRejectedValueOnce(new Error('超时'));
  add('a');
  await startUpload();
  expect(toasts).toEqual(['部分文件重名检测失败，请留意覆盖提示', '重名检测失败，请重试或勾选「自动覆盖」']);
  expect([sent(), list.errorMessage.value]).toEqual([[], toasts[1]]);
  await startUpload();
  expect([sent(), list.errorMessage.value]).toEqual([['1 /www a'], '']);
});

test('rows added under "自动覆盖" are checked once it is cleared', async () => {
  const { node, list, add, startUpload, sent } = setUp();
  node.existing = ['a'];
  list.autoOverwrite.value = true;
  add('a');
  expect(node.check).not.toHaveBeenCalled();
  list.autoOverwrite.value = false;
  await startUpload();
  expect([sent(), toasts]).toEqual([[], [UNDECIDED]]);
});

test('a second file with the same target is a duplicate', async () => {
  const { list, add, startUpload, sent, states } = setUp();
  add('report.txt');
  add('report.txt', 'other/report.txt');
  await startUpload();
  expect(list.fileList.value.map((row) => row.isDuplicate)).toEqual([false, true, false]);
  list.batchDupAction('skip');
  await startUpload();
  expect(sent()).toEqual(['1 /www report.txt', '1 /www/other report.txt']);
  expect(states()).toEqual(['completed', 'completed']);
});

test('one addition takes 500 files and checks them 300 at a time', async () => {
  const { node, list, add } = setUp();
  const names = Array.from({ length: 501 }, (_, index) => String(index));
  add(...names);
  expect(list.errorMessage.value).toBe('文件数量过多（501），请压缩后上传（上限 500 个文件）');
  add(...names.slice(1));
  await flushPromises();
  expect(node.check.mock.calls.map(([files]) => files.length)).toEqual([300, 200]);
});

test('a failure does not stop the run, and the next run sends only what failed', async () => {
  const { node, add, startUpload, sent } = setUp();
  node.upload.mockResolvedValueOnce({ success: false });
  add('a', 'b');
  await startUpload();
  expect(node.closing.mock.calls).toEqual([['未完成的上传（会中断）'], ['']]);
  await startUpload();
  expect(sent()).toEqual(['1 /www a', '1 /www b', '1 /www a']);
  expect(toasts).toEqual(['上传完成！成功 1 个，失败 1 个', '上传完成！成功 2 个文件']);
});

test('a file that arrives in spite of a cancel is completed', async () => {
  const { node, add, startUpload, cancelUpload, states } = setUp();
  node.upload.mockImplementationOnce(() => cancelUpload().then(() => ({ success: true })));
  add('a', 'b');
  await startUpload();
  expect([states(), toasts]).toEqual([['completed', 'pending'], ['上传已取消，已完成 1 个']]);
});

test('another node empties the list, while a run keeps the node and folder of its start', async () => {
  const { node, folder, add, startUpload, sent, states } = setUp();
  node.upload.mockImplementationOnce(async () => {
    folder.value = { nodeId: '2', path: '/' };
    await nextTick();
    return { success: true };
  });
  add('a', 'b');
  await startUpload();
  expect([sent(), states()]).toEqual([['1 /www a', '1 /www b'], []]);
});

test('a start that still waits for its check ends with a change of folder', async () => {
  const { node, folder, add, startUpload, sent } = setUp();
  const check = held<object>();
  node.check.mockReturnValueOnce(check.reply);
  add('a');
  const started = startUpload();
  folder.value = { nodeId: '1', path: '/' };
  await nextTick();
  check.release({ success: false });
  await started;
  expect([sent(), toasts]).toEqual([[], []]);
});
