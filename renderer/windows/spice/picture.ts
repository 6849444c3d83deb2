/*
 * Applies a stream of drawing operations to the screen canvas, the offscreen surfaces and the
 * cursor layer. `handle` sends operations that name a target surface to `draw` and the rest to
 * surface or cursor management; an operation's bytes, if it has any, travel beside it. Order
 * matters, since operations build on the pixels and surfaces left by earlier ones.
 */
import { SCREEN_SURFACE, type Drawing, type SpiceDrawOp } from '@bridge/spice';
import { createCursorLayer } from './cursorLayer';
import { blit, blitSurface, copyBits, drawText, fill, invers, stroke } from './drawing';
import { createSurfaces } from './surfaces';

export interface Size {
  width: number;
  height: number;
}

/** The size at which a screen is shown: whole, undistorted and never enlarged. */
export function fit(screen: Size, area: Size): Size {
  // A width of zero would lead to a division by zero below.
  if (!screen.width) return screen;
  // A screen of 1920 by 1080 in an area of 960 by 1000 gives 0.5, the smaller ratio, hence 960 by
  // 540.
  const scale = Math.min(area.width / screen.width, area.height / screen.height, 1);
  const scaled = (length: number) => Math.max(1, Math.floor(length * scale));
  return { width: scaled(screen.width), height: scaled(screen.height) };
}

/** The only copy of the machine's screen, kept up by drawing operations. */
export function createPicture(screen: HTMLCanvasElement, cursorCanvas: HTMLCanvasElement) {
  const { surfaceCtx, ensureSurface, removeSurface, removeOffscreenSurfaces } = createSurfaces(screen);
  const { setCursor, drawCursorAt, redrawCursor, hideCursor, forgetCursor } = createCursorLayer(
    cursorCanvas,
    screen,
  );

  function draw(op: Extract<SpiceDrawOp, Drawing>, bytes?: Uint8Array): void {
    const surface = surfaceCtx(op.s);
    // Drawing to a surface that was never created, or is already removed, is dropped.
    if (!surface) return;
    switch (op.op) {
      case 'blit':
        return blit(surface, op, bytes);
      case 'blitsurface':
        return blitSurface(surface, op, surfaceCtx(op.srcS));
      case 'fill':
        return fill(surface, op);
      case 'invers':
        return invers(surface, op);
      case 'copybits':
        return copyBits(surface, op);
      case 'text':
        return drawText(surface, op, bytes);
      case 'stroke':
        return stroke(surface, op);
    }
  }

  function handle(op: SpiceDrawOp, bytes?: Uint8Array): void {
    if ('s' in op) return draw(op, bytes);
    switch (op.op) {
      case 'mode':
        ensureSurface(SCREEN_SURFACE, op.w, op.h);
        // Has to follow the resize, because the cursor layer takes over the screen's size.
        return redrawCursor();
      case 'surface':
        return ensureSurface(op.id, op.w, op.h);
      case 'surface_destroy':
        return removeSurface(op.id);
      case 'reset':
        return removeOffscreenSurfaces();
      case 'cursor':
        return setCursor(op, bytes);
      case 'cursorpos':
        return drawCursorAt(op.x, op.y);
      case 'cursorhide':
        return hideCursor();
    }
  }

  function clear(): void {
    removeOffscreenSurfaces();
    ensureSurface(SCREEN_SURFACE, 0, 0);
    // Drops the shape too, so a later position draws nothing until a new cursor arrives.
    forgetCursor();
  }

  return { handle, clear };
}
