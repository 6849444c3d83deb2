import { readFile, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { WebContents } from 'electron';
import { showOpenDialog } from '../window/file-dialogs';

const MAX_IMAGE_SIZE = 4 * 1024 * 1024;

const IMAGE_EXT_MIME: Record<string, string> = {
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
};

export async function selectImage(page: WebContents): Promise<string | null> {
  const { filePaths } = await showOpenDialog(page, {
    title: '选择图片',
    properties: ['openFile'],
    filters: [{ name: '图片', extensions: Object.keys(IMAGE_EXT_MIME) }],
  });
  return filePaths[0] ?? null;
}

/** The image as a data URL. */
export async function readImage(path: unknown): Promise<string> {
  if (typeof path !== 'string' || !path) throw new Error('缺少参数 filePath');
  const type = IMAGE_EXT_MIME[extname(path).slice(1).toLowerCase()];
  if (!type) throw new Error('不支持的图片格式（仅支持 png/jpg/jpeg/gif/webp）');
  if ((await stat(path)).size > MAX_IMAGE_SIZE) throw new Error('图片大小超过限制（最大 4MB）');
  return `data:${type};base64,${await readFile(path, 'base64')}`;
}
