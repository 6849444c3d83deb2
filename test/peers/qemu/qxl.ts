/*
 * Turns drawing calls into the binary commands of a QXL card. Methods pack their fields in the
 * order the card expects, put nested data such as images, clips and paths into its memory with
 * `store`, and refer to them by the address it returns. `draw` adds the head that drawing commands
 * share, and `submit` writes out what was stored and waits until the card has taken the command.
 * Unused fields are still sent as zeros, since leaving one out would shift those behind it.
 */
import type { PathSegment, Rectangle } from '@bridge/spice';
import { i32, pack, u16, u32, u64, u8 } from '../../../main/spice/writer';
import type { Machine } from './machine';
import { COMMAND, openQxlCard, SURFACE_FORMAT_XRGB } from './qxl-card';

const DRAW = {
  FILL: 1,
  OPAQUE: 2,
  COPY: 3,
  COPY_BITS: 4,
  BLACK: 6,
  WHITE: 7,
  INVERS: 8,
  STROKE: 10,
  TEXT: 11,
};
const CURSOR = { SET: 0, MOVE: 1, HIDE: 2 };
const IMAGE = { BITMAP: 0, SURFACE: 104 };
const BITMAP_FLAG = { DIRECT: 1, TOP_DOWN: 4 };
const STRING_FLAG_RASTER_A1 = 1;

const PUT = u16(8);
const NO_MASK = Buffer.alloc(17);
const NO_SCALING = u8(0);
const NO_BRUSH = Buffer.alloc(20);
const NO_AREA: Rectangle = [0, 0, 0, 0];
const PLAIN_LINE = Buffer.alloc(20);

const rectangle = (sides: Rectangle) => pack(...sides.map(i32));
const point = (x: number, y: number) => pack(i32(x), i32(y));
/**
 * The 12 zero bytes fill a brush up to 20 bytes, the length of `NO_BRUSH`.
 */
const solid = (color: number) => pack(u32(1), u32(color), Buffer.alloc(12));
/** Data that has no further chunk before or after it. */
const chunk = (data: Buffer) => pack(u32(data.length), u64(0), u64(0), data);

export interface Place {
  box: Rectangle;
  /**
   * Left out, nothing is clipped; an empty list is still sent, as a clip of no rectangles.
   */
  clip?: Rectangle[];
  /**
   * Surface 0 if left out, otherwise an id given to `createSurface` before.
   */
  surface?: number;
}

export interface Bitmap {
  format: number;
  width: number;
  height: number;
  /**
   * Rows of equal length, with their padding: `bitmap` divides the length by `height` to get the
   * bytes per row, so 4800 bytes in 10 rows make 480.
   */
  data: Buffer;
  topDown?: boolean;
  /** The server sends a palette once for each id. */
  palette?: { id: number; colors: number[] };
}

export interface RasterGlyph {
  position: [x: number, y: number];
  origin: [x: number, y: number];
  /** Eight pixels each, the bottom one first. */
  rows: number[];
}

export interface PointerShape {
  id: number;
  size: number;
  hotSpot: [x: number, y: number];
  /** Blue, green, red, alpha. */
  pixels: Buffer;
}

/** The guest's driver for the QXL card: drawing commands and pointer shapes. Colours are 0xRRGGBB. */
export async function driveQxl(machine: Machine, width: number, height: number) {
  const { store, submit } = await openQxlCard(machine, width, height);
  // Every image gets a new id, even the same picture sent twice, so none can be taken for another.
  let imageCount = 0;

  /** `source` is a surface that the command reads, with the area that it reads. */
  const draw = (type: number, place: Place, fields: Buffer[], source: [number, Rectangle] = [-1, NO_AREA]) =>
    submit(
      COMMAND.DRAW,
      u32(place.surface ?? 0),
      u8(0), // effect: the server may drop nothing for it
      u8(type),
      ...[u8(0), rectangle(NO_AREA)], // no copy of its own destination
      rectangle(place.box),
      place.clip
        ? pack(u32(1), store(u32(place.clip.length), chunk(pack(...place.clip.map(rectangle)))))
        : pack(u32(0), u64(0)),
      u32(0), // time
      ...[source[0], -1, -1].map(i32),
      ...[source[1], NO_AREA, NO_AREA].map(rectangle),
      ...fields,
    );

  const image = (type: number, width: number, height: number, ...fields: Buffer[]) =>
    store(u64(++imageCount), u8(type), u8(0), u32(width), u32(height), ...fields);

  // Palette and pixels are arguments, so they are stored before the image that holds their
  // addresses. Without a palette the address is 0.
  const bitmap = ({ format, width, height, data, topDown = true, palette }: Bitmap) =>
    image(
      IMAGE.BITMAP,
      width,
      height,
      u8(format),
      u8(BITMAP_FLAG.DIRECT | (topDown ? BITMAP_FLAG.TOP_DOWN : 0)),
      ...[width, height, data.length / height].map(u32),
      palette ? store(u64(palette.id), u16(palette.colors.length), ...palette.colors.map(u32)) : u64(0),
      store(data),
    );

  // Rectangles run top, left, bottom, right, so the height comes before the width: 640 by 480
  // gives [0, 0, 480, 640].
  const wholeOf = ({ width, height }: Bitmap): Rectangle => [0, 0, height, width];

  return {
    fill: (place: Place, color: number) => draw(DRAW.FILL, place, [solid(color), PUT, NO_MASK]),
    black: (place: Place) => draw(DRAW.BLACK, place, [NO_MASK]),
    white: (place: Place) => draw(DRAW.WHITE, place, [NO_MASK]),
    invert: (place: Place) => draw(DRAW.INVERS, place, [NO_MASK]),
    // `x` and `y` are the corner the pixels come from; `place.box` is where they go.
    copyBits: (place: Place, x: number, y: number) => draw(DRAW.COPY_BITS, place, [point(x, y)]),
    copy: (place: Place, picture: Bitmap, area = wholeOf(picture)) =>
      draw(DRAW.COPY, place, [bitmap(picture), rectangle(area), PUT, NO_SCALING, NO_MASK]),
    opaque: (place: Place, picture: Bitmap, color: number) =>
      draw(DRAW.OPAQUE, place, [
        bitmap(picture),
        rectangle(wholeOf(picture)),
        solid(color),
        PUT,
        NO_SCALING,
        NO_MASK,
      ]),

    // Four bytes a pixel: 100 by 50 takes rows of 400 bytes and 20,000 in all, which stay used
    // since `store` frees nothing. The memory starts as zeros, which is black.
    createSurface: (id: number, width: number, height: number) =>
      submit(
        COMMAND.SURFACE,
        ...[u32(id), u8(0), u32(0)], // create, without flags
        ...[SURFACE_FORMAT_XRGB, width, height, 4 * width].map(u32),
        store(Buffer.alloc(4 * width * height)),
      ),
    // The image is as wide and high as the area's right and bottom edges, so that it covers the
    // area: [10, 20, 60, 100] gives 100 by 60. The surface is also named as the source, which
    // tells the server that this command depends on it.
    copySurface: (place: Place, id: number, area: Rectangle) =>
      draw(
        DRAW.COPY,
        place,
        [image(IMAGE.SURFACE, area[3], area[2], u32(id)), rectangle(area), PUT, NO_SCALING, NO_MASK],
        [id, area],
      ),

    // Coordinates go out in sixteenths of a pixel, so 2.5 becomes 40. `pts` is a flat list of x
    // and y in turn, hence half its length as the number of points.
    stroke(place: Place, segments: PathSegment[], color: number) {
      const path = pack(
        ...segments.flatMap(({ flags, pts }) => [
          u32(flags),
          u32(pts.length / 2),
          ...pts.map((at) => i32(at * 16)),
        ]),
      );
      return draw(DRAW.STROKE, place, [
        store(u32(path.length), chunk(path)),
        PLAIN_LINE,
        solid(color),
        PUT,
        PUT,
      ]);
    },
    // One byte holds the eight pixels of a row, so the number of rows is also the glyph's height.
    text(place: Place, glyphs: RasterGlyph[], color: number) {
      const rasters = pack(
        ...glyphs.flatMap(({ position, origin, rows }) => [
          ...[point(...position), point(...origin)],
          ...[u16(8), u16(rows.length), Buffer.from(rows)],
        ]),
      );
      const string = store(
        u32(rasters.length),
        u16(glyphs.length),
        u16(STRING_FLAG_RASTER_A1),
        chunk(rasters),
      );
      // The empty area and brush mean that no background is painted behind the glyphs.
      return draw(DRAW.TEXT, place, [string, rectangle(NO_AREA), solid(color), NO_BRUSH, PUT, PUT]);
    },

    // The shape is square with four bytes a pixel, so a `size` of 16 needs 1024 bytes. The 1 after
    // the position makes the pointer visible.
    setPointer(x: number, y: number, { id, size, hotSpot, pixels }: PointerShape) {
      const shape = store(
        u64(id),
        ...[0, size, size, ...hotSpot].map(u16),
        u32(pixels.length),
        chunk(pixels),
      );
      return submit(COMMAND.CURSOR, u8(CURSOR.SET), u16(x), u16(y), u8(1), shape);
    },
    movePointer: (x: number, y: number) => submit(COMMAND.CURSOR, u8(CURSOR.MOVE), u16(x), u16(y)),
    hidePointer: () => submit(COMMAND.CURSOR, u8(CURSOR.HIDE)),
  };
}
