/*
 * Carries out single drawing operations on a canvas context. The drawing functions take the target
 * surface and one operation, and hand the work to `clipped`, which limits it to the clip list and
 * restores the context afterwards. Pixel data becomes an image first and then passes through one
 * shared scratch canvas. Without its bytes or its source surface, an operation that needs them
 * draws nothing.
 */
import type { Color, Drawing, Glyph, OpNamed, Rectangle } from '@bridge/spice';
import { pixelsOf } from './path';
import { resize, type Surface } from './surfaces';

const BYTES_PER_PIXEL = 4;

const cssColor = (color: Color) => `rgb(${color.join(' ')})`;
/**
 * Rectangles run top, left, bottom, right: x 10, y 20, width 30, height 40 becomes [20, 10, 60,
 * 40], and `boxOf` turns it back.
 */
const rectangleAt = (x: number, y: number, w: number, h: number): Rectangle => [y, x, y + h, x + w];
const boxOf = ([top, left, bottom, right]: Rectangle) => [left, top, right - left, bottom - top] as const;

/** Wraps RGBA bytes without copying them; null when there are too few, or no pixels. */
export function imageOf(bytes: Uint8Array | undefined, width: number, height: number): ImageData | null {
  const size = width * height * BYTES_PER_PIXEL;
  // `ImageData` throws on a side of zero and on a length that does not fit, so surplus bytes are
  // cut off below: 2 by 3 pixels take exactly 24.
  if (!bytes || !size || bytes.length < size) return null;
  return new ImageData(
    new Uint8ClampedArray(bytes.buffer as ArrayBuffer, bytes.byteOffset, size),
    width,
    height,
  );
}

/**
 * One canvas serves every image, so its content holds only until the next `stage` call; callers
 * draw it at once.
 */
let scratch: CanvasRenderingContext2D | undefined;

/** Pixels that are put on a canvas know no clipping, scaling or alpha; those that are drawn from another do. */
function stage(image: ImageData): HTMLCanvasElement {
  scratch ??= document.createElement('canvas').getContext('2d')!;
  resize(scratch.canvas, image.width, image.height);
  scratch.putImageData(image, 0, 0);
  return scratch.canvas;
}

/** The parts of the destination that the clip list leaves. */
function clipRects(clip: Drawing['clip'], ...destination: Rectangle): Rectangle[] {
  const [top, left, bottom, right] = destination;
  // No clip list means the whole destination, an empty one nothing. Destination [0, 0, 10, 10]
  // with clip [5, 5, 20, 20] leaves [5, 5, 10, 10].
  return (clip ?? [destination])
    .map(([clipTop, clipLeft, clipBottom, clipRight]): Rectangle => [
      Math.max(top, clipTop),
      Math.max(left, clipLeft),
      Math.min(bottom, clipBottom),
      Math.min(right, clipRight),
    ])
    .filter(([top, left, bottom, right]) => bottom > top && right > left);
}

/**
 * Draws once into the union of the rectangles. Drawing into each in turn would invert an overlap twice, and a copy
 * within a surface would read what it has just written.
 */
function clipped(surface: Surface, clip: Drawing['clip'], destination: Rectangle, draw: () => void): void {
  const rectangles = clipRects(clip, ...destination);
  if (!rectangles.length) return;
  surface.save();
  try {
    surface.beginPath();
    for (const rectangle of rectangles) surface.rect(...boxOf(rectangle));
    surface.clip();
    draw();
  } finally {
    // Also puts back the fill style and composite mode that `draw` has set, even when it throws.
    surface.restore();
  }
}

export function fill(surface: Surface, { rect, color, clip }: OpNamed<'fill'>): void {
  clipped(surface, clip, rect, () => {
    surface.fillStyle = cssColor(color);
    surface.fillRect(...boxOf(rect));
  });
}

export function invers(surface: Surface, { rect, clip }: OpNamed<'invers'>): void {
  clipped(surface, clip, rect, () => {
    // Difference with white gives 255 minus each channel, so 200 becomes 55 and a second pass
    // restores 200.
    surface.globalCompositeOperation = 'difference';
    surface.fillStyle = 'white';
    surface.fillRect(...boxOf(rect));
  });
}

export function blit(surface: Surface, op: OpNamed<'blit'>, bytes?: Uint8Array): void {
  const { dx, dy, dw, dh, sw, sh, clip } = op;
  const image = imageOf(bytes, sw, sh);
  if (!image) return;
  clipped(surface, clip, rectangleAt(dx, dy, dw, dh), () => surface.drawImage(stage(image), dx, dy, dw, dh));
}

export function blitSurface(surface: Surface, op: OpNamed<'blitsurface'>, source?: Surface): void {
  const { sx, sy, dx, dy, dw, dh, clip } = op;
  if (!source) return;
  clipped(surface, clip, rectangleAt(dx, dy, dw, dh), () =>
    surface.drawImage(source.canvas, sx, sy, dw, dh, dx, dy, dw, dh),
  );
}

export function copyBits(surface: Surface, { dest, srcX, srcY, clip }: OpNamed<'copybits'>): void {
  const [x, y, width, height] = boxOf(dest);
  clipped(surface, clip, dest, () =>
    surface.drawImage(surface.canvas, srcX, srcY, width, height, x, y, width, height),
  );
}

/** Set bits in the colour, all else transparent. */
function glyphImage({ w, h, rowBytes, topDown, off }: Glyph, rasters: Uint8Array, color: Color): ImageData {
  const image = new ImageData(w, h);
  const pixel = [...color, 255];
  for (let y = 0; y < h; y++) {
    // Bottom-up rasters store the last row first: with h = 3, y = 0 reads row 2.
    const row = off + rowBytes * (topDown ? y : h - 1 - y);
    // Bits run from the highest: x = 10 tests 0x20 in byte 1 of the row. Bytes past the end count
    // as unset.
    for (let x = 0; x < w; x++)
      if ((rasters[row + (x >> 3)] ?? 0) & (0x80 >> (x % 8)))
        image.data.set(pixel, (y * w + x) * BYTES_PER_PIXEL);
  }
  return image;
}

export function drawText(
  surface: Surface,
  { glyphs, fg, clip }: OpNamed<'text'>,
  rasters?: Uint8Array,
): void {
  if (!rasters) return;
  for (const glyph of glyphs.filter(({ bpp }) => bpp === 1)) {
    const { x, y, w, h } = glyph;
    clipped(surface, clip, rectangleAt(x, y, w, h), () =>
      surface.drawImage(stage(glyphImage(glyph, rasters, fg)), x, y),
    );
  }
}

export function stroke(surface: Surface, { segs, color, clip }: OpNamed<'stroke'>): void {
  const { width, height } = surface.canvas;
  clipped(surface, clip, rectangleAt(0, 0, width, height), () => {
    surface.fillStyle = cssColor(color);
    // The longer side is the limit because a line may run along either axis; what falls outside
    // the shorter one is cut off by the clip.
    for (const [x, y] of pixelsOf(segs, Math.max(width, height))) surface.fillRect(x, y, 1, 1);
  });
}
