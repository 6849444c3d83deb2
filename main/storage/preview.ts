import { posix } from 'node:path';
import type { FilePreview } from '@bridge/storage';
import { megabytes } from '../task/transfer';
import { extensionOf } from './names';

const MEGABYTE = 1024 * 1024;
const TEXT_LIMIT = MEGABYTE;
const IMAGE_LIMIT = 5 * MEGABYTE;

const ALLOWED_TEXT_EXTS = (
  '.txt .html .htm .css .js .mjs .json .xml .csv .md .markdown .log .ini .cfg .conf .yaml .yml .toml .env ' +
  '.sh .bash .py .rb .java .c .cpp .h .hpp .go .rs .ts .tsx .jsx .vue .sql .graphql'
).split(' ');
const ALLOWED_IMAGE_EXTS = ['.png', '.jpg', '.jpeg', '.gif', '.webp', '.svg', '.ico', '.bmp'];

export interface PreviewKind {
  type: FilePreview['type'];
  /** In bytes. */
  limit: number;
  fileName: string;
}

/** Refuses a file that is neither a text nor an image by its name. */
export function classifyFile(path: string): PreviewKind {
  const extension = extensionOf(path);
  const fileName = posix.basename(path);
  if (ALLOWED_TEXT_EXTS.includes(extension)) return { type: 'text', limit: TEXT_LIMIT, fileName };
  if (ALLOWED_IMAGE_EXTS.includes(extension)) return { type: 'image', limit: IMAGE_LIMIT, fileName };
  throw new Error(`不支持预览此类型文件 (${extension || '(未知)'})，仅支持文本和图片`);
}

/** Reads nothing of a file that is said to be too large, and stops at the limit of one that turns out to be. */
export async function readPreview(
  { type, limit, fileName }: PreviewKind,
  file: { reportedSize: number; mimeType: string; body: AsyncIterable<Buffer> },
): Promise<FilePreview> {
  const checkSize = (size: number) => {
    if (size > limit)
      throw new Error(`文件过大，无法预览 (当前 ${megabytes(size)} MB，上限 ${limit / MEGABYTE} MB)`);
  };
  checkSize(file.reportedSize);
  const pieces: Buffer[] = [];
  let size = 0;
  for await (const piece of file.body) {
    size += piece.length;
    checkSize(size);
    pieces.push(piece);
  }
  const bytes = Buffer.concat(pieces);
  const { mimeType } = file;
  return type === 'text'
    ? { type, content: bytes.toString(), mimeType, fileName, size }
    : { type, dataUrl: `data:${mimeType};base64,${bytes.toString('base64')}`, mimeType, fileName, size };
}
