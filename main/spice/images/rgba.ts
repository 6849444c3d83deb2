import type { Area } from '../reader';

/** Red, green, blue, alpha. Rows follow each other without padding, top row first. */
export const BYTES_PER_PIXEL = 4;

export interface RgbaImage {
  width: number;
  height: number;
  rgba: Uint8Array;
}

/** Twice an 8K screen. A few bytes of a message must not make the console set aside gigabytes. */
const MAX_PIXELS = 8192 * 8192;

export function checkPixelCount(count: number): void {
  if (count > MAX_PIXELS) throw new Error(`图像过大: ${count} 像素`);
}

/** A pixel as the word that has its four bytes in their order. Every processor that Electron runs on is little-endian. */
export const pixelOf = (red: number, green: number, blue: number, alpha = 255) =>
  red | (green << 8) | (blue << 16) | (alpha << 24);

/** The same memory by bytes and by pixels. */
export function allocateRgba(pixelCount: number) {
  checkPixelCount(pixelCount);
  const pixels = new Int32Array(pixelCount);
  return { pixels, rgba: new Uint8Array(pixels.buffer) };
}

export function makeOpaque(rgba: Uint8Array): void {
  for (let alpha = BYTES_PER_PIXEL - 1; alpha < rgba.length; alpha += BYTES_PER_PIXEL) rgba[alpha] = 255;
}

export function reverseRows({ width, height, rgba }: RgbaImage): Uint8Array {
  const stride = width * BYTES_PER_PIXEL;
  const reversed = new Uint8Array(rgba.length);
  for (let start = 0; start < rgba.length; start += stride)
    reversed.set(rgba.subarray(start, start + stride), (height - 1) * stride - start);
  return reversed;
}

/** What lies inside the area: the same bytes when that is everything, null when it is nothing. */
export function cropRgba(
  rgba: Uint8Array,
  imageWidth: number,
  imageHeight: number,
  area: Area,
): RgbaImage | null {
  const top = Math.max(area.top, 0);
  const left = Math.max(area.left, 0);
  const width = Math.min(area.right, imageWidth) - left;
  const height = Math.min(area.bottom, imageHeight) - top;
  if (width <= 0 || height <= 0) return null;
  if (width === imageWidth && height === imageHeight) return { width, height, rgba };

  const stride = width * BYTES_PER_PIXEL;
  const cropped = new Uint8Array(stride * height);
  for (let row = 0; row < height; row++) {
    const start = ((top + row) * imageWidth + left) * BYTES_PER_PIXEL;
    cropped.set(rgba.subarray(start, start + stride), row * stride);
  }
  return { width, height, rgba: cropped };
}
