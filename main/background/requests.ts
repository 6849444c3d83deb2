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

const JPEG_START = 0xffd8;
const SCAN = 0xda;
const JPEG_END = Buffer.from([0xff, 0xd9]);

/** Whether a JPEG file lacks its end: the decoder would fill up with grey what is missing. */
function endsEarly(file: Buffer): boolean {
  if (file.readUInt16BE() !== JPEG_START) return false;
  let at = 2;
  // The segments before the picture may hold a small one with an end of its own.
  while (file[at + 1] !== SCAN) at += file[at + 1] === 0xff ? 1 : 2 + file.readUInt16BE(at + 2);
  return !file.includes(JPEG_END, at);
}

async function convert(file: Buffer): Promise<Picture> {
  if (endsEarly(file)) throw new Error('Unexpected end of file');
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
