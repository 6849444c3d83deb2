import type { OpNamed } from '@bridge/spice';
import { imageOf } from './drawing';
import { resize } from './surfaces';

/** The machine's pointer, on a transparent canvas over the screen. */
export function createCursorLayer(layer: HTMLCanvasElement, screen: HTMLCanvasElement) {
  const context = layer.getContext('2d')!;
  let cursor: { image: ImageData; hotX: number; hotY: number } | undefined;
  /** Only this is cleared for a move, which may come a thousand times a second. */
  let drawn: [x: number, y: number, width: number, height: number] = [0, 0, 0, 0];
  let shownAt: [x: number, y: number] | undefined;

  function drawCursorAt(x: number, y: number): void {
    if (!cursor) return;
    shownAt = [x, y];
    const { image, hotX, hotY } = cursor;
    resize(layer, screen.width, screen.height);
    context.clearRect(...drawn);
    drawn = [x - hotX, y - hotY, image.width, image.height];
    context.putImageData(image, x - hotX, y - hotY);
  }

  function hideCursor(): void {
    shownAt = undefined;
    resize(layer, 0, 0);
  }

  return {
    drawCursorAt,
    hideCursor,
    /** For a screen that has a new size. The first shape, on a channel of its own, may come before the first size. */
    redrawCursor: () => shownAt && drawCursorAt(...shownAt),
    setCursor({ x, y, w, h, hotX, hotY }: OpNamed<'cursor'>, bytes?: Uint8Array): void {
      const image = imageOf(bytes, w, h);
      if (!image) return;
      cursor = { image, hotX, hotY };
      drawCursorAt(x, y);
    },
    forgetCursor(): void {
      cursor = undefined;
      hideCursor();
    },
  };
}
