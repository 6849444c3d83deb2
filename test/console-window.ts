import type { Page } from 'playwright-core';
import { vi } from 'vitest';
import type { App, Windows } from './app';
import { controlsOf } from './controls';
import type { Machine } from './peers/qemu/machine';

/** The headless browser grants the pointer lock and then stops answering. This one refuses, which is hover mode. */
const refusePointerLock = (page: Page) =>
  page.evaluate(() => {
    Element.prototype.requestPointerLock = () => Promise.reject(new DOMException('', 'SecurityError'));
  });

/** Runs in the page: a canvas's size and its RGBA bytes as base64. */
async function readCanvas(canvas: HTMLCanvasElement) {
  const { width, height } = canvas;
  if (!width) return { width, height, base64: '' };
  // Read often, the canvas itself would be given another way of drawing than the operator's has.
  const copy = new OffscreenCanvas(width, height).getContext('2d')!;
  copy.drawImage(canvas, 0, 0);
  const reader = new FileReader();
  reader.readAsDataURL(new Blob([copy.getImageData(0, 0, width, height).data]));
  await new Promise((resolve) => (reader.onload = resolve));
  return { width, height, base64: String(reader.result).split(',')[1]! };
}

/** The graphical console's window, now or soon. */
export async function consoleWindowOf(app: Windows, { realLock = false } = {}) {
  const page = await app.window(/#\/?spice-console/);
  page.setDefaultTimeout(30_000);
  const screen = page.getByLabel('虚拟机画面');
  await screen.waitFor({ state: 'attached' });
  if (!realLock) await refusePointerLock(page);

  async function pixelsOf(canvas: typeof screen) {
    const { width, height, base64 } = await canvas.evaluate(readCanvas);
    return { width, height, rgba: Buffer.from(base64, 'base64') };
  }

  return {
    page,
    ...controlsOf(page),
    screen,
    status: () => page.getByRole('status').textContent(),
    /** Empty when the picture equals the machine's own screen pixel for pixel. */
    async differenceFrom(machine: Machine): Promise<string> {
      const [{ width, height, rgba }, real] = await Promise.all([pixelsOf(screen), machine.screendump()]);
      if (width !== real.width || height !== real.height)
        return `${width} × ${height} instead of ${real.width} × ${real.height}`;
      const wrong: number[] = [];
      for (let pixel = 0; pixel < width * height; pixel++)
        if (rgba.readUIntBE(4 * pixel, 3) !== real.rgb.readUIntBE(3 * pixel, 3)) wrong.push(pixel);
      const places = wrong.slice(0, 5).map((pixel) => `(${pixel % width}, ${Math.floor(pixel / width)})`);
      return wrong.length ? `${wrong.length} pixels differ, first at ${places.join(' ')}` : '';
    },
    /** Where the machine's pointer begins, and the colour there; null while none is drawn. */
    async pointer() {
      const { width, rgba } = await pixelsOf(page.locator('canvas.cursor'));
      const pixel = rgba.findIndex((byte) => byte > 0) >> 2;
      if (pixel < 0) return null;
      return {
        x: pixel % width,
        y: Math.floor(pixel / width),
        rgba: [...rgba.subarray(4 * pixel, 4 * pixel + 4)],
      };
    },
  };
}

/** Opens the graphical console as an instance's display tab does, and waits until all its channels are up. */
export async function connectConsole(
  app: App,
  nodeId: number,
  instanceName: string,
  options?: { realLock: boolean },
) {
  const channelsUp = () => app.log().filter(({ content }) => content.endsWith('通道就绪')).length;
  const before = channelsUp();
  await app.page.evaluate((target) => api.spiceOpen(target), { nodeId: String(nodeId), instanceName });
  await vi.waitUntil(() => channelsUp() === before + 3, 30_000);
  return consoleWindowOf(app, options);
}
