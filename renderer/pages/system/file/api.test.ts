import { expect, test } from 'vitest';
import { stubApi } from '@test/stub-api';
import { deleteEntry, listFolder, pasteEntries, readImage, readText, saveText } from './api';

const folder = { nodeId: '1', path: '/' };
const REQUESTS = {
  listing: () => listFolder(folder),
  text: () => readText(folder, 'a'),
  saving: () => saveText(folder, 'a', ''),
  picture: () => readImage(folder, 'a.png'),
  deletion: () => deleteEntry('1', { name: 'a' }),
  paste: () => pasteEntries(folder, { operation: 'copy', items: [], overwrite: false }),
};
const both = { success: false, message: 'message', error: 'error' };
const silent = { success: false };

test.each([
  ['listing', 200, both, 'message'],
  ['listing', 500, both, 'error'],
  ['listing', 200, silent, '获取文件列表失败'],
  ['text', 200, silent, '加载文件失败'],
  ['text', 500, silent, '请求失败 (HTTP 500)'],
  ['saving', 500, both, 'message'],
  ['picture', 200, both, 'message'],
  ['picture', 200, '', '图片加载失败 (HTTP 200)'],
  ['picture', 404, 'bm90IGZvdW5k', '图片加载失败 (HTTP 404)'],
  ['deletion', 200, both, 'error'],
  ['paste', 200, silent, '操作失败'],
] as const)('a %s refused with status %i and %o fails with "%s"', async (request, status, body, message) => {
  stubApi({ transportHttp: async () => ({ status, headers: {}, body }) });
  await expect(REQUESTS[request]()).rejects.toMatchObject({ message });
});
