/*
 * Pins the texts for sizes and for download progress, with rows at the edges where the unit or the
 * wording changes.
 */
import { expect, test } from 'vitest';
import type { BrowserDownloadRecord } from '@bridge/window';
import { progressText, sizeText } from './downloads';

test.each([
  [undefined, '0 B'],
  [0, '0 B'],
  [1023, '1023 B'],
  [1024, '1 KB'],
  [1536, '2 KB'],
  [5 * 1024 ** 2, '5.00 MB'],
  [3 * 1024 ** 4, '3072.00 GB'],
])('%s bytes read %s', (bytes, text) => {
  expect(sizeText(bytes)).toBe(text);
});

// 3000 of 2048 bytes would be 146%, yet reads 100%. With a total of 0 there is no percentage, and
// a finished download shows what was received.
test.each([
  [{ state: 'progressing', received: 512, total: 2048 }, '512 B / 2 KB（25%）'],
  [{ state: 'paused', received: 3000, total: 2048 }, '3 KB / 2 KB（100%）'],
  [{ state: 'progressing', received: 512, total: 0 }, '512 B / 未知大小'],
  [{ state: 'completed', received: 512, total: 0 }, '512 B · 已完成'],
  [{ state: 'cancelled', received: 512, total: 2048 }, '已取消'],
  [{ state: 'interrupted', received: 512, total: 2048 }, '下载失败'],
])('%o reads %s', (download, text) => {
  expect(progressText(download as BrowserDownloadRecord)).toBe(text);
});
