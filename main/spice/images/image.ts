import { messageOf } from '../../core/ipc';
import { keep } from '../keep';
import type { Reader } from '../reader';
import { BITMAP_FLAG, bitmapToRgba, type Palette } from './bitmap';
import { readColor } from './brush';
import { lzDecode } from './lz';
import { reverseRows, type RgbaImage } from './rgba';

const IMAGE_TYPE = { BITMAP: 0, LZ_RGB: 101, SURFACE: 104 } as const;

export type SpiceDecodedImage =
  | ({ kind: 'rgba' } & RgbaImage)
  | { kind: 'surface'; surfaceId: number; width: number; height: number }
  | null;

export interface ImageContext {
  /** Those that the server has asked to keep, by id. */
  palettes: Map<bigint, Palette>;
  warn(text: string): void;
  debug?(text: string): void;
  /** Of the surface that is drawn on. */
  surfacePixels?: number;
  /** Names the drawing command in diagnostic lines. */
  tag: 'COPY' | 'OPAQUE';
}

/** The field is the id of a kept palette, or the offset of a new one, or 0. */
function readPalette(reader: Reader, flags: number, { palettes }: ImageContext): Palette | undefined {
  if (flags & BITMAP_FLAG.PALETTE_FROM_CACHE) return palettes.get(reader.u64());
  const offset = reader.u32();
  if (!offset) return undefined;
  const entries = reader.at(offset);
  const id = entries.u64();
  const palette = entries.list(entries.u16(), () => readColor(entries));
  if (flags & BITMAP_FLAG.PALETTE_CACHE_ME) keep(palettes, id, palette);
  return palette;
}

function readBitmap(reader: Reader, width: number, height: number, context: ImageContext): SpiceDecodedImage {
  const format = reader.u8();
  const flags = reader.u8();
  reader.skip(8); // width and height once more
  const stride = reader.u32();
  const palette = readPalette(reader, flags, context);
  const rgba = bitmapToRgba(reader.raw(height * stride), format, flags, width, height, stride, palette);
  context.debug?.(`BITMAP[${context.tag}] ${width}x${height} fmt=${format} flags=${flags}`);
  return { kind: 'rgba', width, height, rgba };
}

function readLz(reader: Reader, context: ImageContext): SpiceDecodedImage {
  try {
    const image = lzDecode(reader.raw(reader.remaining), context.surfacePixels);
    const { width, height, topDown } = image;
    context.debug?.(`LZ[${context.tag}] ${width}x${height} topDown=${topDown}`);
    return { kind: 'rgba', width, height, rgba: topDown ? image.rgba : reverseRows(image) };
  } catch (error) {
    context.warn(`LZ 解码失败: ${messageOf(error)}`);
    return null;
  }
}

/** Returns null, after a warning, for an image that cannot be decoded; throws for a malformed one. */
export function readImage(reader: Reader, context: ImageContext): SpiceDecodedImage {
  reader.skip(8); // id
  const type = reader.u8();
  reader.skip(1); // flags
  const width = reader.u32();
  const height = reader.u32();
  switch (type) {
    case IMAGE_TYPE.SURFACE:
      return { kind: 'surface', surfaceId: reader.u32(), width, height };
    case IMAGE_TYPE.BITMAP:
      return readBitmap(reader, width, height, context);
    case IMAGE_TYPE.LZ_RGB:
      return readLz(reader, context);
    default:
      context.warn(`不支持的图像编码 type=${type}（QUIC/GLZ/JPEG 等未实现）`);
      return null;
  }
}
