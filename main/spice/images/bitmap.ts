/*
 * Turns the bytes of a stored bitmap into RGBA pixels, top row first. The format picks one reader
 * function up front, so the loop over the pixels needs no case distinction. The reader returns
 * each pixel as a 32-bit word, which is written through the Int32Array view of the memory whose
 * byte view is handed back. The size checks come before that memory is allocated.
 */
import type { Color } from '@bridge/spice';
import { allocateRgba, checkPixelCount, pixelOf } from './rgba';

export const BITMAP_FORMAT = {
  FMT_1BIT_LE: 1,
  FMT_1BIT_BE: 2,
  FMT_4BIT_LE: 3,
  FMT_4BIT_BE: 4,
  FMT_8BIT: 5,
  FMT_16BIT: 6,
  FMT_24BIT: 7,
  FMT_32BIT: 8,
  FMT_RGBA: 9,
} as const;

export const BITMAP_FLAG = { PALETTE_CACHE_ME: 1, PALETTE_FROM_CACHE: 2, TOP_DOWN: 4 } as const;

const BITS_PER_PIXEL: Record<number, number | undefined> = {
  [BITMAP_FORMAT.FMT_1BIT_LE]: 1,
  [BITMAP_FORMAT.FMT_1BIT_BE]: 1,
  [BITMAP_FORMAT.FMT_4BIT_LE]: 4,
  [BITMAP_FORMAT.FMT_4BIT_BE]: 4,
  [BITMAP_FORMAT.FMT_8BIT]: 8,
  [BITMAP_FORMAT.FMT_16BIT]: 16,
  [BITMAP_FORMAT.FMT_24BIT]: 24,
  [BITMAP_FORMAT.FMT_32BIT]: 32,
  [BITMAP_FORMAT.FMT_RGBA]: 32,
};

export type Palette = Color[];

/** Returns pixel `x` of the row that begins at byte `row`. */
type PixelReader = (row: number, x: number) => number;

/**
 * The mask lets callers shift a word without trimming it. 31 becomes 255, and 16 becomes 131,
 * since 4080 / 31 is rounded down.
 */
const fiveBitsToEight = (bits: number) => Math.floor(((bits & 0x1f) * 255) / 31);

function pixelReaderOf(format: number, data: Uint8Array, palette: Palette): PixelReader {
  const byte = (at: number) => data[at] ?? 0;
  const bgr = (at: number, alpha?: number) => pixelOf(byte(at + 2), byte(at + 1), byte(at), alpha);
  const rgb555 = (word: number) =>
    pixelOf(fiveBitsToEight(word >> 10), fiveBitsToEight(word >> 5), fiveBitsToEight(word));
  // Converting the palette once leaves only a lookup per pixel. Direct colour formats never look
  // here, so an empty palette suits them.
  const entries = palette.map((color) => pixelOf(...color));
  function entry(index: number): number {
    const pixel = entries[index];
    if (pixel === undefined) throw new Error(`调色板没有第 ${index} 项`);
    return pixel;
  }

  switch (format) {
    case BITMAP_FORMAT.FMT_1BIT_LE:
      // The leftmost pixel is in the lowest bit: of byte 0x01, x = 0 yields entry 1 and x = 1
      // entry 0. The BE variant starts from the highest bit.
      return (row, x) => entry((byte(row + (x >> 3)) >> (x % 8)) & 1);
    case BITMAP_FORMAT.FMT_1BIT_BE:
      return (row, x) => entry((byte(row + (x >> 3)) >> (7 - (x % 8))) & 1);
    case BITMAP_FORMAT.FMT_4BIT_LE:
      return (row, x) => entry((byte(row + (x >> 1)) >> (x % 2 ? 4 : 0)) & 0xf);
    case BITMAP_FORMAT.FMT_4BIT_BE:
      return (row, x) => entry((byte(row + (x >> 1)) >> (x % 2 ? 0 : 4)) & 0xf);
    case BITMAP_FORMAT.FMT_8BIT:
      return (row, x) => entry(byte(row + x));
    case BITMAP_FORMAT.FMT_16BIT:
      return (row, x) => rgb555(byte(row + 2 * x) | (byte(row + 2 * x + 1) << 8));
    case BITMAP_FORMAT.FMT_24BIT:
      return (row, x) => bgr(row + 3 * x);
    case BITMAP_FORMAT.FMT_32BIT:
      return (row, x) => bgr(row + 4 * x);
    case BITMAP_FORMAT.FMT_RGBA:
      // Alpha bypasses byte(), because only undefined makes pixelOf fall back to 255; a 0 would
      // make the pixel transparent.
      return (row, x) => bgr(row + 4 * x, data[row + 4 * x + 3]);
    default:
      throw new Error(`未支持的位图格式 format=${format}`);
  }
}

/**
 * Bytes that the last row lacks count as 0, a missing alpha as opaque. Every row must have begun: a few bytes could
 * otherwise claim a picture that takes seconds.
 */
export function bitmapToRgba(
  data: Uint8Array,
  format: number,
  flags: number,
  width: number,
  height: number,
  stride: number,
  palette: Palette = [],
): Uint8Array {
  // This must come first: it throws for an unknown format, which would have no entry in
  // BITS_PER_PIXEL below.
  const readPixel = pixelReaderOf(format, data, palette);
  checkPixelCount(width * height);
  // Rows that overlap would let little data pass for many pixels. Ten 1-bit pixels need a stride
  // of 2, since 8 bits are too few.
  const hasOwnRows = height < 2 || stride * 8 >= width * BITS_PER_PIXEL[format]!;
  if (!hasOwnRows || data.length <= stride * (height - 1)) throw new Error('位图数据不完整');
  const { pixels, rgba } = allocateRgba(width * height);
  // Counting pixels instead of rows ends the loop at once when the width is 0, however large the
  // height.
  for (let y = 0, pixel = 0; pixel < pixels.length; y++) {
    // Without TOP_DOWN the bottom row is stored first: with height 3 and stride 8, output row 0
    // starts at byte 16.
    const row = stride * (flags & BITMAP_FLAG.TOP_DOWN ? y : height - 1 - y);
    for (let x = 0; x < width; x++) pixels[pixel++] = readPixel(row, x);
  }
  return rgba;
}
