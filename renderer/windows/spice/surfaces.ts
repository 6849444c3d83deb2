import { SCREEN_SURFACE } from '@bridge/spice';

export type Surface = CanvasRenderingContext2D;

/** Setting a canvas's size clears it, even to the size that it has. */
export function resize(canvas: HTMLCanvasElement, width: number, height: number): void {
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
}

const opaqueContextOf = (canvas: HTMLCanvasElement) => canvas.getContext('2d', { alpha: false })!;

/** The machine's drawing surfaces by id. The screen is always among them; a new or resized one is black. */
export function createSurfaces(screen: HTMLCanvasElement) {
  const surfaces = new Map<number, Surface>([[SCREEN_SURFACE, opaqueContextOf(screen)]]);

  function removeSurface(id: number): void {
    const surface = surfaces.get(id);
    if (!surface || id === SCREEN_SURFACE) return;
    // Its memory would otherwise wait for the garbage collector, which does not know how much that is.
    resize(surface.canvas, 0, 0);
    surfaces.delete(id);
  }

  return {
    surfaceCtx: (id: number) => surfaces.get(id),
    ensureSurface(id: number, width: number, height: number): void {
      const surface = surfaces.get(id) ?? opaqueContextOf(document.createElement('canvas'));
      surfaces.set(id, surface);
      resize(surface.canvas, width, height);
    },
    removeSurface,
    removeOffscreenSurfaces: () => [...surfaces.keys()].forEach(removeSurface),
  };
}
