import type { Machine } from './machine';

const FRAMEBUFFER = 0xe0000000;
const BYTES_PER_PIXEL = 4;

const PORT = {
  INDEX: 0x1ce,
  VALUE: 0x1cf,
  ATTRIBUTE: 0x3c0,
  MONO_STATUS: 0x3ba,
  COLOR_STATUS: 0x3da,
} as const;
const REGISTER = { WIDTH: 1, HEIGHT: 2, DEPTH: 3, ENABLE: 4 } as const;
const ENABLED_AND_LINEAR = 0x41;
const SCREEN_ON = 0x20;

/** A pixel's colour as 0xRRGGBB. */
export type Painter = (x: number, y: number) => number;

/** Left to itself, the server compresses such a picture with QUIC. */
export const gradient: Painter = (x, y) => ((x & 0xff) << 16) | ((y & 0xff) << 8) | (((x + y) >> 2) & 0xff);
export const noise: Painter = () => Math.floor(Math.random() * 0x1000000);

/** Blue, green, red and an unused byte for each pixel, top row first. */
export function pixelsOf(width: number, height: number, painter: Painter): Buffer {
  const pixels = Uint32Array.from({ length: width * height }, (_, at) =>
    painter(at % width, Math.floor(at / width)),
  );
  return Buffer.from(pixels.buffer);
}

/** The guest's driver for the standard VGA card. */
export async function driveVga({ bus }: Machine) {
  await bus.placeCard({ 0x10: FRAMEBUFFER });
  let size = { width: 0, height: 0 };

  async function set(register: number, value: number): Promise<void> {
    await bus.run('outw', PORT.INDEX, register);
    await bus.run('outw', PORT.VALUE, value);
  }

  return {
    async setMode(width: number, height: number): Promise<void> {
      size = { width, height };
      await set(REGISTER.ENABLE, 0);
      await set(REGISTER.WIDTH, width);
      await set(REGISTER.HEIGHT, height);
      await set(REGISTER.DEPTH, 8 * BYTES_PER_PIXEL);
      await set(REGISTER.ENABLE, ENABLED_AND_LINEAR);
      await bus.run('inb', PORT.COLOR_STATUS);
      await bus.run('inb', PORT.MONO_STATUS);
      await bus.run('outb', PORT.ATTRIBUTE, SCREEN_ON);
    },
    /** All rows, or so many from the top. */
    paint: (painter: Painter, rows = size.height) =>
      bus.write(FRAMEBUFFER, pixelsOf(size.width, rows, painter)),
    /** Makes the whole screen one grey, within milliseconds. */
    flood: (grey: number) => bus.run('memset', FRAMEBUFFER, size.width * size.height * BYTES_PER_PIXEL, grey),
  };
}
