import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { dialog } from 'electron';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { request } from '../../test/request';
import { registerAiIpc } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

const folder = mkdtempSync(join(tmpdir(), 'kivoran-ai-'));
const inFolder = (name: string) => join(folder, name);
beforeAll(registerAiIpc);
afterAll(() => rmSync(folder, { recursive: true }));

const MiB = 1024 * 1024;

const choose = (...filePaths: string[]) =>
  vi.mocked(dialog.showOpenDialog).mockResolvedValueOnce({ canceled: !filePaths.length, filePaths });
const saveTo = (filePath: string) =>
  vi.mocked(dialog.showSaveDialog).mockResolvedValueOnce({ canceled: !filePath, filePath });

test('an image becomes a data URL', async () => {
  choose(inFolder('cat.JPG'));
  const path = await request('aiSelectImage');
  const image = Buffer.alloc(4 * MiB, 7);
  writeFileSync(path!, image);
  expect(await request('aiReadImage', path)).toBe(`data:image/jpeg;base64,${image.toString('base64')}`);

  writeFileSync(path!, Buffer.alloc(4 * MiB + 1));
  await expect(request('aiReadImage', path)).rejects.toThrow('图片大小超过限制（最大 4MB）');
  await expect(request('aiReadImage', inFolder('cat.svg'))).rejects.toThrow('不支持的图片格式');
  await expect(request('aiReadImage', '')).rejects.toThrow('缺少参数 filePath');
  choose();
  expect(await request('aiSelectImage')).toBeNull();
});

test('a conversation that was saved can be read again, however large it may be', async () => {
  const path = inFolder('chat.json');
  const conversation = '汉'.repeat(10 * MiB);
  saveTo(path);
  expect(await request('aiExportMessages', conversation)).toBe(true);
  choose(path);
  expect((await request('aiImportMessages')) === conversation).toBe(true);

  await expect(request('aiExportMessages', `${conversation}.`)).rejects.toThrow(
    '导出内容超过限制（最大 10MB）',
  );
  writeFileSync(path, 'x'.repeat(10 * MiB + 1));
  choose(path);
  await expect(request('aiImportMessages')).rejects.toThrow('导入文件超过限制（最大 10MB）');
});

test('a closed dialog changes nothing', async () => {
  const path = inFolder('kept.json');
  writeFileSync(path, 'old');
  saveTo('');
  expect(await request('aiExportMessages', '[]')).toBe(false);
  choose();
  expect(await request('aiImportMessages')).toBeNull();
  expect(readFileSync(path, 'utf8')).toBe('old');
});
