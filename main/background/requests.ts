import { readFile, stat } from 'node:fs/promises';
import { extname } from 'node:path';
import type { WebContents } from 'electron';
import { background } from '@bridge/background';
import { dataPath, writeFileAtomic } from '../core/files';
import { handle, handleFrom } from '../core/ipc';
import { logger } from '../core/logger';
import { showOpenDialog } from '../window/file-dialogs';

const EXTENSIONS = ['jpg', 'jpeg', 'png', 'webp'];
const MAX_INPUT_BYTES = 20 * 1024 * 1024;
const MAX_EDGE = 2560;
const JPEG_QUALITY = 85;

const storedPicture = () => dataPath('background', 'custom-bg.jpg');

interface Picture {
  /** Of the picture as it is looked at, before scaling. */
  width: number;
  height: number;
  jpeg: Buffer;
}

async function convert(file: Buffer): Promise<Picture> {
  const { ResizeFit, Transformer } = await import('@napi-rs/image');
  const { orientation = 1, ...size } = await new Transformer(file).metadata(true);
  // Cameras store what they see lying on its side, with a note how to turn it.
  const [width, height] = orientation < 5 ? [size.width, size.height] : [size.height, size.width];
  const scale = Math.min(1, MAX_EDGE / Math.max(width, height));
  const picture = new Transformer(file).rotate();
  if (scale < 1)
    picture.resize({
      width: Math.round(width * scale),
      height: Math.round(height * scale),
      fit: ResizeFit.Fill,
    });
  return { width, height, jpeg: await picture.jpeg(JPEG_QUALITY) };
}

export async function storeBackground(path: string): Promise<void> {
  if (!EXTENSIONS.includes(extname(path).slice(1).toLowerCase()))
    throw new Error('仅支持 JPG / PNG / WebP 格式的图片');
  if ((await stat(path)).size > MAX_INPUT_BYTES) throw new Error('图片大小不能超过 20MB');
  const file = await readFile(path);
  const picture = await convert(file).catch(() => {
    throw new Error('图片文件无法解析，可能已损坏');
  });
  await writeFileAtomic(storedPicture(), picture.jpeg);
  logger.info('自定义背景', `已保存 ${path}（原尺寸 ${picture.width}x${picture.height}）`);
}

async function chooseBackground(page: WebContents) {
  const { canceled, filePaths } = await showOpenDialog(page, {
    title: '选择背景图片',
    properties: ['openFile'],
    filters: [{ name: '图片', extensions: EXTENSIONS }],
  });
  const [path] = filePaths;
  if (canceled || !path) return { canceled: true };
  await storeBackground(path);
  return { canceled: false };
}

export const readBackground = (): Promise<Uint8Array | null> => readFile(storedPicture()).catch(() => null);

export function registerBackgroundIpc(): void {
  handleFrom(background.backgroundChoose, chooseBackground);
  handle(background.backgroundRead, readBackground);
}
