/*
 * Checks the image decoders with small streams written in hex, comparing pixels as hex text.
 * Bitmaps and cropping are called directly, while most LZ streams go through readImage in a
 * complete image message, which also covers the row order and the warnings. One long LZ stream
 * goes straight to decodePlane.
 */
import { expect, test, vi } from 'vitest';
import { Reader } from '../reader';
import { pack, u32, u64, u8 } from '../writer';
import { BITMAP_FLAG, BITMAP_FORMAT, bitmapToRgba, type Palette } from './bitmap';
import { readImage } from './image';
import { decodePlane, LZ_TYPE } from './lz';
import { cropRgba } from './rgba';

// Vitest hoists this call above the imports, so whatever loads electron gets the stub.
vi.mock('electron', () => import('../../../test/electron-stub'));

/** "rrggbbaa" for each pixel. */
const pixels = (rgba: Uint8Array) => Buffer.from(rgba).toString('hex').match(/.{8}/g)!.join(' ');
const bytes = (hex: string) => Buffer.from(hex.replaceAll(' ', ''), 'hex');

const PALETTE: Palette = [
  [0, 0, 0],
  [0x11, 0x11, 0x11],
  [0x22, 0x22, 0x22],
];

test.for([
  ['FMT_1BIT_LE', '01', '111111ff 000000ff'],
  ['FMT_1BIT_BE', '41', '000000ff 111111ff'],
  ['FMT_4BIT_LE', '21', '111111ff 222222ff'],
  ['FMT_4BIT_BE', '21', '222222ff 111111ff'],
  ['FMT_16BIT', 'e07f 1000', 'ffff00ff 000083ff'],
  ['FMT_24BIT', '010203 040506', '030201ff 060504ff'],
  ['FMT_RGBA', '01020304 05', '03020104 000005ff'],
] as const)('converts a bitmap of %s', ([format, data, expected]) => {
  // One row of two pixels. The RGBA case ends after the second pixel's blue byte, so its green and
  // red are 0 and its alpha 255.
  const rgba = bitmapToRgba(bytes(data), BITMAP_FORMAT[format], BITMAP_FLAG.TOP_DOWN, 2, 1, 8, PALETTE);
  expect(pixels(rgba)).toBe(expected);
});

test.for([
  ['未支持的位图格式 format=10', 10, 1],
  ['调色板没有第 3 项', BITMAP_FORMAT.FMT_8BIT, 1],
  ['图像过大', BITMAP_FORMAT.FMT_32BIT, 30_000],
  // A few bytes must not claim a picture that takes seconds.
  ['位图数据不完整', BITMAP_FORMAT.FMT_32BIT, 8192],
] as const)('refuses a bitmap with "%s"', ([reason, format, side]) => {
  // The palette has entries 0 to 2, so index 3 fails. A side of 30,000 exceeds the pixel limit;
  // 8192 squared just meets it, and fails because a stride of 4 bytes holds a single 32-bit pixel.
  expect(() => bitmapToRgba(bytes('03'), format, 0, side, side, 4, PALETTE)).toThrow(reason);
});

test('an LZ reference may be long, far, or reach before the image', () => {
  // Two pixels, the second 8448 times more, then the one 8450 back, then one from before the start.
  const stream = bytes(`01 102030 405060  e0 ${'ff'.repeat(33)} 1a 00  3f ff 0102  3f ff 0202`);
  // Length: 6 + 33 * 255 + 26 + 1 = 8448, at distance 1. The far distances are 8191 + 0x0102 + 1 =
  // 8450, which reaches pixel 0 from position 8450, and 8191 + 0x0202 + 1 = 8706, which lies
  // before the start and gives 0.
  const { rgba } = decodePlane(stream, 0, 8452, LZ_TYPE.RGB32);
  expect(pixels(rgba.subarray(-12))).toBe('605040ff 302010ff 00000000');
});

function readLz(type: number, stream: string) {
  // Reversing each u32 makes it big-endian, as the LZ header wants. The final 0 is the top-down
  // field, so readImage must reverse the rows.
  const header = [1, type, 2, 2, 8, 0].map((word) => u32(word).reverse());
  const image = pack(
    u64(1),
    u8(101),
    u8(0),
    u32(2),
    u32(2),
    u32(0),
    bytes('20205a4c'),
    ...header,
    bytes(stream),
  );
  const warnings: string[] = [];
  const read = readImage(new Reader(image), {
    palettes: new Map(),
    tag: 'COPY',
    warn: (text) => warnings.push(text),
  });
  // A failed decode returns its warnings instead, so one table can expect either pixels or an
  // error text.
  return read?.kind === 'rgba' ? pixels(read.rgba) : warnings.join();
}

// In the first case 0x40 repeats the previous pixel twice, and the two rows then swap. In the
// second, 0x20 covers three pixels, because the shortest alpha run is 3 where the shortest colour
// run is 1.
test.for([
  [LZ_TYPE.RGB32, '01 010101 020202 40 00', '020202ff 020202ff 010101ff 020202ff'],
  [LZ_TYPE.RGBA, '00 010101 60 00  00 80 20 00', '01010180 01010180 01010180 01010180'],
  [LZ_TYPE.RGBA, '00 010101 60 00  02 80 80', 'LZ 解码失败: LZ 流像素数不匹配: 2/4'],
  [LZ_TYPE.RGB32, '00 010101 80 00', 'LZ 解码失败: LZ 流像素数不匹配: 5/4'],
  [LZ_TYPE.RGB32, '01 010101 02', 'LZ 解码失败: LZ 流提前结束'],
  [LZ_TYPE.RGB32, '00 010101 ff ff ff ff', 'LZ 解码失败: LZ 流提前结束'],
  [LZ_TYPE.RGB32, '00', 'LZ 解码失败: LZ 数据过短'],
  [7, '00 010101', 'LZ 解码失败: 暂不支持 LZ 类型 type=7（支持 RGB32/RGBA）'],
] as const)('an LZ image of type %i, bottom row first, with the stream %s', ([type, stream, expected]) => {
  expect(readLz(type, stream)).toBe(expected);
});

test('cropping keeps what lies inside the image, and copies only when it must', () => {
  const rgba = bytes('01010101 02020202 03030303 04040404');
  // toBe compares identity: an area that covers the whole image must return the same buffer.
  expect(cropRgba(rgba, 2, 2, { top: -1, left: -1, bottom: 9, right: 9 })!.rgba).toBe(rgba);
  // Left equals the image's width, so no column remains.
  expect(cropRgba(rgba, 2, 2, { top: 0, left: 2, bottom: 2, right: 9 })).toBeNull();
  const part = cropRgba(rgba, 2, 2, { top: 0, left: 1, bottom: 2, right: 9 })!;
  expect([part.width, part.height, pixels(part.rgba)]).toEqual([1, 2, '02020202 04040404']);
});
