import type { Color, Drawing, Glyph, PathSegment, Rectangle } from '@bridge/spice';
import type { SpiceChannelContext } from './context';
import { isSolid, readBrush } from './images/brush';
import { readImage, type ImageContext } from './images/image';
import { cropRgba, makeOpaque } from './images/rgba';
import type { Area, Reader } from './reader';

const CLIP_TYPE_RECTS = 1;
const RASTER_OPERATION_PUT = 8;
const LINE_FLAG_STYLED = 8;
/** The count of its dashes u8, their offset u32. */
const LINE_STYLE_SIZE = 5;
const STRING_FLAG = { RASTER_A1: 1, RASTER_A4: 2, TOP_DOWN: 8 } as const;

export type DrawingContext = Omit<ImageContext, 'tag' | 'surfacePixels'> &
  Pick<SpiceChannelContext, 'emit'> & {
    /** The pixels of each surface, by its id. */
    surfaces: Map<number, number>;
  };

/** Turns a message into at most one operation. Raster operations, scale modes and masks are not applied. */
export type DrawingCommand = (reader: Reader, context: DrawingContext) => void;

interface Base extends Drawing {
  box: Rectangle;
}

function readRectangle(reader: Reader): Rectangle {
  const { top, left, bottom, right } = reader.rect();
  return [top, left, bottom, right];
}

/** What every drawing command begins with. */
function readBase(reader: Reader): Base {
  const s = reader.u32();
  const box = readRectangle(reader);
  const clip =
    reader.u8() === CLIP_TYPE_RECTS ? reader.list(reader.u32(), () => readRectangle(reader)) : null;
  return { s, box, clip };
}

export const copyBits: DrawingCommand = (reader, { emit }) => {
  const { s, box, clip } = readBase(reader);
  const source = reader.point();
  emit({ op: 'copybits', s, dest: box, srcX: source.x, srcY: source.y, clip });
};

export const drawFill: DrawingCommand = (reader, { emit, warn }) => {
  const { s, box, clip } = readBase(reader);
  const brush = readBrush(reader);
  if (!isSolid(brush)) return warn('图案刷填充暂不支持');
  emit({ op: 'fill', s, rect: box, color: brush.color, clip });
};

export const drawColor =
  (color: Color): DrawingCommand =>
  (reader, { emit }) => {
    const { s, box, clip } = readBase(reader);
    emit({ op: 'fill', s, rect: box, color, clip });
  };

export const drawInvers: DrawingCommand = (reader, { emit }) => {
  const { s, box, clip } = readBase(reader);
  emit({ op: 'invers', s, rect: box, clip });
};

function drawImage(
  { s, box, clip }: Base,
  reader: Reader,
  source: Area,
  context: DrawingContext & ImageContext,
) {
  const image = readImage(reader, { ...context, surfacePixels: context.surfaces.get(s) });
  if (!image) return;
  const [top, left, bottom, right] = box;
  const target = { s, dx: left, dy: top, dw: right - left, dh: bottom - top, clip };
  if (image.kind === 'surface')
    return context.emit({
      op: 'blitsurface',
      ...target,
      srcS: image.surfaceId,
      sx: source.left,
      sy: source.top,
    });

  const part = cropRgba(image.rgba, image.width, image.height, source);
  if (!part) return;
  // A copy replaces pixels, whatever the image's alpha says.
  makeOpaque(part.rgba);
  context.emit({ op: 'blit', ...target, sw: part.width, sh: part.height }, part.rgba);
}

export const drawCopy: DrawingCommand = (reader, context) => {
  const base = readBase(reader);
  const image = reader.at(reader.u32());
  drawImage(base, image, reader.rect(), { ...context, tag: 'COPY' });
};

export const drawOpaque: DrawingCommand = (reader, context) => {
  const base = readBase(reader);
  const image = reader.at(reader.u32());
  const source = reader.rect();
  const brush = readBrush(reader);
  if (reader.u16() === RASTER_OPERATION_PUT && isSolid(brush))
    context.emit({ op: 'fill', s: base.s, rect: base.box, color: brush.color, clip: base.clip });
  else drawImage(base, image, source, { ...context, tag: 'OPAQUE' });
};

function readSegment(path: Reader): PathSegment {
  const flags = path.u8();
  const points = path.list(path.u32(), () => path.pointFix());
  return { flags, pts: points.flatMap(({ x, y }) => [x, y]) };
}

export const drawStroke: DrawingCommand = (reader, { emit, warn }) => {
  const { s, clip } = readBase(reader);
  const path = reader.at(reader.u32());
  if (reader.u8() & LINE_FLAG_STYLED) reader.skip(LINE_STYLE_SIZE);
  const brush = readBrush(reader);
  const segs = path.list(path.u32(), () => readSegment(path));
  if (!isSolid(brush)) return warn('非纯色描边暂不支持');
  emit({ op: 'stroke', s, color: brush.color, segs, clip });
};

function bitsPerPixelOf(stringFlags: number): Glyph['bpp'] {
  if (stringFlags & STRING_FLAG.RASTER_A1) return 1;
  return stringFlags & STRING_FLAG.RASTER_A4 ? 4 : 8;
}

function readString(reader: Reader) {
  const count = reader.u16();
  const flags = reader.u8();
  const bpp = bitsPerPixelOf(flags);
  const topDown = (flags & STRING_FLAG.TOP_DOWN) !== 0;
  const rasters: Buffer[] = [];
  let size = 0;
  const glyphs = reader.list(count, (): Glyph => {
    const position = reader.point();
    const origin = reader.point();
    const w = reader.u16();
    const h = reader.u16();
    const rowBytes = Math.ceil((w * bpp) / 8);
    const off = size;
    rasters.push(reader.bytes(h * rowBytes));
    size += h * rowBytes;
    return { x: position.x + origin.x, y: position.y + origin.y, w, h, rowBytes, bpp, topDown, off };
  });
  // A small Buffer shares its memory with others, all of which would travel to the window.
  return { glyphs, rasters: new Uint8Array(Buffer.concat(rasters)) };
}

export const drawText: DrawingCommand = (reader, { emit, warn }) => {
  const { s, clip } = readBase(reader);
  const string = reader.at(reader.u32());
  reader.rect(); // background area
  const foreground = readBrush(reader);
  const background = readBrush(reader);
  if (!isSolid(foreground)) return warn('非纯色文字暂不支持');
  const { glyphs, rasters } = readString(string);
  const back = isSolid(background) ? background.color : null;
  emit({ op: 'text', s, clip, fg: foreground.color, back, glyphs }, rasters);
};
