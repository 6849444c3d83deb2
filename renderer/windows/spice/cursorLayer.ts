import type { OpNamed } from '@bridge/spice';
import { imageOf } from './drawing';
import { resize } from './surfaces';

/** The machine's pointer, on a transparent canvas over the screen. */
export function createCursorLayer(layer: HTMLCanvasElement, screen: HTMLCanvasElement) {
  const context = layer.getContext('2d')!;
  let cursor: { image: ImageData; hotX: number; hotY: number } | undefined;
  /** Only this is cleared for a move, which may come a thousand times a second. */
  let drawn: [x: number, y: number, width: number, height: number] = [0, 0, 0, 0];

  function drawCursorAt(x: number, y: number): void {
    if (!cursor) return;
    const { image, hotX, hotY } = cursor;
    resize(layer, screen.width, screen.height);
    context.clearRect(...drawn);
    drawn = [x - hotX, y - hotY, image.width, image.height];
    context.putImageData(image, x - hotX, y - hotY);
  }

  const hideCursor = () => resize(layer, 0, 0);

  return {
    drawCursorAt,
    hideCursor,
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
