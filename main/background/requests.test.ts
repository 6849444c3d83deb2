/*
 * Runs pictures through storeBackground and readBackground with real files and the real image
 * library, and checks what ends up as the stored background. The inputs are built in code:
 * picture() paints them, turned() and withSegment() add what a camera would, and store() takes
 * them through the whole way and measures the result. Kinds, sizes and turning are tried first,
 * then the inputs that must be refused without touching the stored picture. The tests share one
 * data folder, which is removed after each of them.
 */
import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { ResizeFit, Transformer } from '@napi-rs/image';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dataPath } from '../core/files';
import { logger } from '../core/logger';
import { readBackground, storeBackground } from './requests';

vi.mock('electron', () => import('../../test/electron-stub'));

beforeEach(() => logger.init());
// Takes the stored background along, so the next test begins without one; the first expectation of
// the refusal test rests on this.
afterEach(() => rmSync(dataPath(), { recursive: true }));

/**
 * Four bytes to a pixel, the last for opacity, as fromRgbaPixels wants them.
 */
const RED = [255, 0, 0, 255];
const BLUE = [0, 0, 255, 255];

/** Red on the left, blue on the right. */
async function picture(width: number, height: number): Promise<Transformer> {
  // Two pixels are enough: Fill stretches them to the asked size without regard to proportions, so
  // the colour tells later which side of the picture a pixel came from.
  const small = await Transformer.fromRgbaPixels(Uint8Array.from([...RED, ...BLUE]), 2, 1).png();
  return new Transformer(small).resize({ width, height, fit: ResizeFit.Fill });
}

/** Puts what a camera notes beside the picture in front of it. */
function withSegment(jpeg: Buffer, content: Buffer): Buffer {
  // The length of a JPEG segment counts its own two bytes but not the marker before it, hence the
  // 2 added to the content.
  const length = Buffer.alloc(2);
  length.writeUInt16BE(content.length + 2);
  return Buffer.concat([jpeg.subarray(0, 2), Buffer.from([0xff, 0xe1]), length, content, jpeg.subarray(2)]);
}

/** As a camera that was held upright stores it: lying, with the note that it wants a quarter turn. */
function turned(jpeg: Buffer): Buffer {
  const note = Buffer.from(
    '457869660000' + '49492a0008000000' + '0100' + '1201030001000000' + '06000000' + '00000000',
    'hex',
  );
  // The note has to come right behind the two opening bytes, which is where withSegment puts it.
  return withSegment(jpeg, note);
}

async function store(name: string, content: Uint8Array) {
  const path = dataPath(name);
  // The name matters as much as the content, because storeBackground judges the extension before
  // it reads the file. What it throws passes through here to the caller.
  writeFileSync(path, content);
  await storeBackground(path);
  const stored = new Transformer((await readBackground())!);
  const { width, height, format } = await stored.metadata();
  return { size: `${width}x${height}`, format, pixels: await stored.rawPixels() };
}

test('stores pictures of every kind as JPEG, large ones smaller', async () => {
  const stored: [name: string, file: Buffer, size: string][] = [
    ['PHOTO.PNG', await (await picture(3000, 1000)).png(), '2560x853'],
    ['a.webp', await (await picture(800, 600)).webp(80), '800x600'],
    ['a.jpeg', await (await picture(2560, 1600)).jpeg(80), '2560x1600'],
  ];
  // One after another, since all of them are stored under the same name. 3000x1000 is scaled by
  // 2560/3000, which makes the height 853.3 and rounds to 853; 2560x1600 lies exactly on the limit
  // and keeps its size.
  for (const [name, file, size] of stored)
    expect(await store(name, file)).toMatchObject({ size, format: 'jpeg' });
  expect(logger.getList().map(({ content }) => content)).toContainEqual(
    expect.stringMatching(/^已保存 .*PHOTO\.PNG（原尺寸 3000x1000）$/),
  );
});

test('a photograph stands as it was taken', async () => {
  // The sides are swapped to 2000x4000 before scaling, and 2560/4000 = 0.64 then gives 1280x2560.
  // Were the limit applied without the turn, the size would come out lying.
  const { size, pixels } = await store('photo.jpg', turned(await (await picture(4000, 2000)).jpeg(90)));
  expect(size).toBe('1280x2560');
  // Three bytes to a pixel here, as a JPEG has no opacity. The bounds are loose because its
  // colours are not kept exactly.
  const isRed = (at: number) => pixels[at]! > 200 && pixels[at + 2]! < 50;
  // First pixel, last pixel of the top row, last pixel of all: the red left side must have become
  // the top. Without the turn the second would be blue.
  expect([isRed(0), isRed(1279 * 3), isRed(pixels.length - 3)]).toEqual([true, true, false]);
});

test('what is no picture leaves the stored one alone', async () => {
  expect(await readBackground()).toBeNull();
  const good = await (await picture(20, 10)).png();
  await store('good.png', good);
  const webp = await (await picture(800, 600)).webp(80);
  const preview = await (await picture(20, 10)).jpeg(80);
  // The small picture brings an end marker of its own, so merely finding one somewhere in the file
  // does not prove the large picture whole.
  const photo = withSegment(await (await picture(800, 600)).jpeg(80), preview);
  const before = await readBackground();
  // The first three get one step further each: a good picture with a wrong extension, one byte too
  // many, then exactly the permitted size, which passes that check and fails in decoding.
  const refused: [name: string, file: Buffer, message: string][] = [
    ['a.gif', good, '仅支持 JPG / PNG / WebP 格式的图片'],
    ['a.png', Buffer.alloc(20 * 1024 * 1024 + 1), '图片大小不能超过 20MB'],
    ['a.jpg', Buffer.alloc(20 * 1024 * 1024), '图片文件无法解析，可能已损坏'],
    ['cut.png', good.subarray(0, good.length / 2), '图片文件无法解析，可能已损坏'],
    ['cut.webp', webp.subarray(0, webp.length / 2), '图片文件无法解析，可能已损坏'],
    // Its preview is whole.
    ['cut.jpg', photo.subarray(0, -1000), '图片文件无法解析，可能已损坏'],
  ];
  for (const [name, file, message] of refused) await expect(store(name, file)).rejects.toThrow(message);
  expect(await readBackground()).toEqual(before);

  rmSync(dataPath('background', 'custom-bg.jpg'));
  // A folder in the place of the file makes the write fail. The listing afterwards shows that the
  // failed attempt left no other file beside it.
  mkdirSync(dataPath('background', 'custom-bg.jpg'));
  await expect(store('good.png', good)).rejects.toThrow();
  expect(readdirSync(dataPath('background'))).toEqual(['custom-bg.jpg']);
});
