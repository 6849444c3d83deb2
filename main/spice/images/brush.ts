/*
 * Reads a brush as a type byte and whatever body that type has, so that the reader ends up behind
 * it.
 */
import type { Color } from '@bridge/spice';
import type { Reader } from '../reader';

export const BRUSH_TYPE = { NONE: 0, SOLID: 1, PATTERN: 2 } as const;

/** The offset of its image, and a point. */
const PATTERN_SIZE = 12;

export interface Brush {
  type: (typeof BRUSH_TYPE)[keyof typeof BRUSH_TYPE];
  color: Color;
}

/** 0x00RRGGBB */
export function readColor(reader: Reader): Color {
  const word = reader.u32();
  return [(word >> 16) & 0xff, (word >> 8) & 0xff, word & 0xff];
}

export function readBrush(reader: Reader): Brush {
  const type = reader.u8();
  if (type === BRUSH_TYPE.SOLID) return { type, color: readColor(reader) };
  // An unknown type counts as no brush, and nothing after its type byte is consumed.
  if (type !== BRUSH_TYPE.PATTERN) return { type: BRUSH_TYPE.NONE, color: [0, 0, 0] };
  reader.skip(PATTERN_SIZE);
  // The pattern's image is not read, so the brush is magenta.
  return { type, color: [255, 0, 255] };
}

export const isSolid = (brush: Brush) => brush.type === BRUSH_TYPE.SOLID;
