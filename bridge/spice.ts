import { event, eventEnd, message, request } from './declare';

export interface SpiceSessionTarget {
  nodeId: string;
  instanceName: string;
}

export type SpiceState = 'connecting' | 'connected' | 'closed';

export interface SpiceStatusEvent {
  state: SpiceState;
  /** The text to show; the reason when closed. */
  message: string;
  target: SpiceSessionTarget;
}

export type SpiceAnswer = { success: true } | { success: false; message: string };

/** In pixels of a surface; bottom and right are exclusive. */
export type Rectangle = [top: number, left: number, bottom: number, right: number];
export type Color = [red: number, green: number, blue: number];

/** The surface that is the machine's screen. All others are off screen. */
export const SCREEN_SURFACE = 0;

export const SEGMENT_FLAG = { BEGIN: 1, END: 2, CLOSE: 8, BEZIER: 16 } as const;

export interface PathSegment {
  /** Of `SEGMENT_FLAG`. */
  flags: number;
  /** x0, y0, x1, y1 … in steps of 1/16 pixel. */
  pts: number[];
}

export interface Glyph {
  /** Of the top-left corner. */
  x: number;
  y: number;
  w: number;
  h: number;
  rowBytes: number;
  bpp: 1 | 4 | 8;
  topDown: boolean;
  /** Where its rows begin in the operation's buffer. */
  off: number;
}

/** Draws on surface `s`, only inside the union of `clip`; null clips nothing. */
export interface Drawing {
  s: number;
  clip: Rectangle[] | null;
}

interface Destination {
  dx: number;
  dy: number;
  dw: number;
  dh: number;
}

/** "blit" and "cursor" come with a buffer of RGBA pixels, top row first; "text" with the rows of its glyphs. */
export type SpiceDrawOp =
  | { op: 'hello'; mouseModes: number; current: number; instance: string }
  | { op: 'mode'; w: number; h: number }
  | { op: 'reset' }
  | { op: 'surface'; id: number; w: number; h: number }
  | { op: 'surface_destroy'; id: number }
  | ({ op: 'copybits'; dest: Rectangle; srcX: number; srcY: number } & Drawing)
  | ({ op: 'fill'; rect: Rectangle; color: Color } & Drawing)
  | ({ op: 'blit'; sw: number; sh: number } & Destination & Drawing)
  | ({ op: 'blitsurface'; srcS: number; sx: number; sy: number } & Destination & Drawing)
  | ({ op: 'invers'; rect: Rectangle } & Drawing)
  | ({ op: 'stroke'; color: Color; segs: PathSegment[] } & Drawing)
  | ({ op: 'text'; fg: Color; back: Color | null; glyphs: Glyph[] } & Drawing)
  | { op: 'warn'; msg: string }
  | { op: 'cursor'; x: number; y: number; w: number; h: number; hotX: number; hotY: number }
  | { op: 'cursorpos'; x: number; y: number }
  | { op: 'cursorhide' };

export type OpNamed<Name extends SpiceDrawOp['op']> = Extract<SpiceDrawOp, { op: Name }>;

export const MOUSE_BUTTON = { LEFT: 1, MIDDLE: 2, RIGHT: 3, UP: 4, DOWN: 5 } as const;

/** Of a longer text, the rest is not typed. */
export const MAX_TYPED_LENGTH = 4096;

export type SpiceInputMessage =
  /** `code` names the physical key, as keyboard events do. */
  | { t: 'key'; code: string; down: boolean }
  | { t: 'motion'; dx: number; dy: number }
  /** In pixels of the machine's screen. */
  | { t: 'abs'; x: number; y: number }
  | { t: 'button'; button: number; down: boolean }
  | { t: 'wheel'; dir: 'up' | 'down' }
  /** Of every key and button that is down. */
  | { t: 'release' }
  | { t: 'type'; text: string }
  /** Whether a field of the console's own page has the keyboard: the Meta keys then stay with it. */
  | { t: 'field'; focused: boolean };

/** The graphical console. Every channel but the first belongs to the console's own window. */
export const spice = {
  /** Opens or focuses the one console window; a running session gives way. */
  spiceOpen: request<(target: SpiceSessionTarget) => SpiceAnswer>('spice:open'),
  spiceReady: message<() => void>('spice:ready'),
  spiceOnSession: event<(target: SpiceSessionTarget) => void>('spice:session'),
  spiceOffSession: eventEnd('spice:session'),
  spiceOnOp: event<(op: SpiceDrawOp, bytes?: Uint8Array) => void>('spice:op'),
  spiceOffOp: eventEnd('spice:op'),
  spiceOnStatus: event<(status: SpiceStatusEvent) => void>('spice:status'),
  spiceOffStatus: eventEnd('spice:status'),
  spiceSendInput: message<(input: SpiceInputMessage) => void>('spice:input'),
  spiceCtl: request<(action: 'reconnect' | 'close') => SpiceAnswer>('spice:ctl'),
};
