import { allocateRgba, BYTES_PER_PIXEL, pixelOf } from './rgba';

export const LZ_TYPE = { RGB32: 8, RGBA: 9 } as const;

/** "  ZL" as a little-endian word. */
const LZ_MAGIC = 0x4c5a2020;
/** Offsets of its u32 fields. Unlike everything else in the protocol, those after the magic are big-endian. */
const HEADER = { MAGIC: 4, TYPE: 12, WIDTH: 16, HEIGHT: 20, TOP_DOWN: 28, SIZE: 32 } as const;
/** Blue, green, red. */
const LITERAL_SIZE = 3;
const SHORTEST_IMAGE = HEADER.SIZE + 1 + LITERAL_SIZE;

/**
 * A control byte below this begins so many literal pixels, and one more. Any other begins a reference to earlier
 * pixels, with three bits of its length and five of its distance.
 */
const FIRST_REFERENCE = 32;
/** The largest values that fit; each says that more bytes follow. */
const LONG_LENGTH = 6;
const FAR_DISTANCE = 8191;
const SHORTEST_COLOR_RUN = 1;
const SHORTEST_ALPHA_RUN = 3;

class StreamEnded extends Error {}

class LzReader {
  readonly bytes: Uint8Array;
  #position: number;

  constructor(bytes: Uint8Array, position: number) {
    this.bytes = bytes;
    this.#position = position;
  }

  /** Passes over so many bytes, and returns where they begin. */
  advance(size: number): number {
    const start = this.#position;
    if (start + size > this.bytes.length) throw new StreamEnded('LZ 流提前结束');
    this.#position += size;
    return start;
  }

  u8(): number {
    return this.bytes[this.advance(1)]!;
  }
}

function readLength(control: number, stream: LzReader): number {
  let length = (control >> 5) - 1;
  if (length < LONG_LENGTH) return length;
  for (;;) {
    const more = stream.u8();
    length += more;
    if (more !== 255) return length;
  }
}

function readDistance(control: number, stream: LzReader): number {
  const near = ((control & 0x1f) << 8) + stream.u8();
  return 1 + (near === FAR_DISTANCE ? FAR_DISTANCE + (stream.u8() << 8) + stream.u8() : near);
}

/** Returns the position behind them. */
function copyLiterals(stream: LzReader, count: number, pixels: Int32Array, position: number): number {
  const { bytes } = stream;
  let blue = stream.advance(count * LITERAL_SIZE);
  for (let index = 0; index < count; index++, blue += LITERAL_SIZE)
    pixels[position + index] = pixelOf(bytes[blue + 2]!, bytes[blue + 1]!, bytes[blue]!);
  return position + count;
}

/** Returns the position that it reached. A run goes pixel by pixel, since it may repeat what it has just written. */
function decodeColors(stream: LzReader, pixels: Int32Array): number {
  let position = 0;
  while (position < pixels.length) {
    const control = stream.u8();
    if (control < FIRST_REFERENCE) {
      position = copyLiterals(stream, control + 1, pixels, position);
      continue;
    }
    const end = position + readLength(control, stream) + SHORTEST_COLOR_RUN;
    const distance = readDistance(control, stream);
    // What a run has beyond the image is only counted.
    const edge = Math.min(end, pixels.length);
    for (; position < edge; position++) pixels[position] = pixels[position - distance] ?? 0;
    position = end;
  }
  return position;
}

/** The same for the second pass of an RGBA image, which stops where the stream ends. */
function decodeAlpha(stream: LzReader, rgba: Uint8Array): number {
  const alphaOf = (pixel: number) => pixel * BYTES_PER_PIXEL + 3;
  let position = 0;
  try {
    while (alphaOf(position) < rgba.length) {
      const control = stream.u8();
      if (control < FIRST_REFERENCE) {
        for (const end = position + control + 1; position < end; position++)
          rgba[alphaOf(position)] = stream.u8();
        continue;
      }
      const end = position + readLength(control, stream) + SHORTEST_ALPHA_RUN;
      const distance = readDistance(control, stream);
      for (; position < end; position++) rgba[alphaOf(position)] = rgba[alphaOf(position - distance)] ?? 0;
    }
  } catch (error) {
    if (!(error instanceof StreamEnded)) throw error;
  }
  return position;
}

/** The most pixels that one byte of a stream can stand for. */
const LONGEST_RUN_OF_BYTE = 255;

export function decodePlane(data: Uint8Array, start: number, pixelCount: number, type: number) {
  if (pixelCount > data.length * LONGEST_RUN_OF_BYTE) throw new StreamEnded('LZ 流提前结束');
  const stream = new LzReader(data, start);
  const { pixels, rgba } = allocateRgba(pixelCount);
  let px = decodeColors(stream, pixels);
  if (type === LZ_TYPE.RGBA) px = decodeAlpha(stream, rgba);
  if (px !== pixelCount) throw new Error(`LZ 流像素数不匹配: ${px}/${pixelCount}`);
  return { rgba, px };
}

/** As large as the largest screens. Servers cut larger images to what is drawn of them. */
const WORTH_DECODING = 16 * 1024 * 1024;

/** The rows come in the order in which they are stored. `drawn` is how many of the pixels a surface has room for. */
export function lzDecode(data: Buffer, drawn = 0) {
  if (data.length < SHORTEST_IMAGE) throw new Error('LZ 数据过短');
  const magic = data.readUInt32LE(HEADER.MAGIC);
  if (magic !== LZ_MAGIC) throw new Error(`LZ magic 错误: 0x${magic.toString(16)}`);
  const type = data.readUInt32BE(HEADER.TYPE);
  if (type !== LZ_TYPE.RGB32 && type !== LZ_TYPE.RGBA)
    throw new Error(`暂不支持 LZ 类型 type=${type}（支持 RGB32/RGBA）`);
  const width = data.readUInt32BE(HEADER.WIDTH);
  const height = data.readUInt32BE(HEADER.HEIGHT);
  if (width * height > Math.max(WORTH_DECODING, drawn)) throw new Error(`图像远大于画面: ${width}x${height}`);
  const topDown = data.readUInt32BE(HEADER.TOP_DOWN) !== 0;
  return { width, height, topDown, ...decodePlane(data, HEADER.SIZE, width * height, type) };
}
