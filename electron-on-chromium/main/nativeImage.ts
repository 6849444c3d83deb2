/*
 * Offers images as undecoded bytes together with the size they should have. Creating one reads
 * only its metadata, resizing makes a new object over the same bytes, and the PNG and JPEG methods
 * do the decoding, scaling and encoding. Unreadable input gives an empty image of size 0 by 0
 * instead of an error.
 */
import { readFileSync } from 'node:fs';
import { createRequire } from 'node:module';
import type { Transformer } from '@napi-rs/image';
import { once } from '../once';

type Covered = Pick<
  Electron.NativeImage,
  'getAspectRatio' | 'getSize' | 'isEmpty' | 'resize' | 'toDataURL' | 'toJPEG' | 'toPNG'
>;

/** Loaded with the first image: most runs never see one. */
const images = once(
  () => createRequire(import.meta.url)('@napi-rs/image') as typeof import('@napi-rs/image'),
);

function sizeOf(bytes: Buffer): Electron.Size {
  try {
    const { width, height } = new (images().Transformer)(bytes).metadataSync();
    return { width, height };
  } catch {
    return { width: 0, height: 0 }; // what cannot be read is an empty image
  }
}

/** Keeps the file's own bytes; they are read, scaled and written in one go when a result is asked for. */
class NativeImage implements Covered {
  readonly #bytes: Buffer;
  readonly #size: Electron.Size;
  readonly #scaled: boolean;

  constructor(bytes: Buffer, scaledTo?: Electron.Size) {
    this.#bytes = bytes;
    this.#size = scaledTo ?? sizeOf(bytes);
    this.#scaled = scaledTo !== undefined;
  }

  #written(write: (image: Transformer) => Buffer) {
    if (this.isEmpty()) return Buffer.alloc(0);
    const image = new (images().Transformer)(this.#bytes);
    const { width, height } = this.#size;
    // Fill stretches to exactly this size; resize has already worked out the proportions.
    return write(this.#scaled ? image.fastResize({ width, height, fit: images().ResizeFit.Fill }) : image);
  }

  isEmpty = () => this.#size.width === 0;
  getSize = () => ({ ...this.#size });
  /**
   * An empty image answers 1, since 0 / 0 would give NaN.
   */
  getAspectRatio = () => (this.isEmpty() ? 1 : this.#size.width / this.#size.height);

  /** A side that is not given follows the other. */
  resize({ width, height }: Electron.ResizeOptions) {
    const ratio = this.getAspectRatio();
    // For a 400 by 200 image the ratio is 2: height 50 gives width 100, and width 100 gives height
    // 50. If both are given they are taken as they are, even if that distorts the image.
    const wide = width ?? (height === undefined ? this.#size.width : Math.round(height * ratio));
    const high = height ?? Math.round(wide / ratio);
    // Rounding can reach 0: a 1000 by 2 image at width 100 gives a height of 0.2, which is raised
    // to 1.
    const size = { width: Math.max(1, wide), height: Math.max(1, high) };
    // Starting from the original bytes, repeated resizing does not add up losses.
    const resized = this.isEmpty() ? this : new NativeImage(this.#bytes, size);
    return resized as unknown as Electron.NativeImage;
  }

  toPNG = () => this.#written((image) => image.pngSync());
  toJPEG = (quality: number) => this.#written((image) => image.jpegSync(quality));
  toDataURL = () => `data:image/png;base64,${this.toPNG().toString('base64')}`;
}

export const nativeImage = {
  createEmpty: () => new NativeImage(Buffer.alloc(0)),
  createFromBuffer: (bytes: Buffer) => new NativeImage(bytes),
  createFromPath(path: string) {
    try {
      return new NativeImage(readFileSync(path));
    } catch {
      return nativeImage.createEmpty();
    }
  },
  createFromDataURL: (url: string) => new NativeImage(Buffer.from(url.slice(url.indexOf(',') + 1), 'base64')),
};
