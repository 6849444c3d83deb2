import type { SpcChannel } from './channel';
import { joinSession, type SpiceChannelContext } from './context';
import { BITMAP_FLAG, BITMAP_FORMAT, bitmapToRgba } from './images/bitmap';
import { BYTES_PER_PIXEL } from './images/rgba';
import { keep } from './keep';
import { CHANNEL_TYPE } from './link';
import type { Point, Reader } from './reader';

const SERVER = {
  INIT: 101,
  RESET: 102,
  SET: 103,
  MOVE: 104,
  HIDE: 105,
  INVAL_ONE: 107,
  INVAL_ALL: 108,
} as const;

const SHAPE_FLAG = { NONE: 1, CACHE_ME: 2, FROM_CACHE: 4 } as const;
const CURSOR_TYPE_ALPHA = 0;
/** Its length and frequency, u16 each. */
const TRAIL_SIZE = 4;

interface Shape {
  w: number;
  h: number;
  hotX: number;
  hotY: number;
  rgba: Uint8Array;
}

/** Turns the cursor channel into the operations that show, move and hide the pointer. */
export class CursorSession {
  readonly #context: SpiceChannelContext;
  /** Those that the server has asked to keep, by id; null for one that cannot be shown. */
  readonly #shapes = new Map<bigint, Shape | null>();
  #hidden = true;

  constructor(context: SpiceChannelContext) {
    this.#context = context;
  }

  connect(sessionId: number): SpcChannel {
    return joinSession(this.#context, sessionId, {
      name: 'cursor',
      type: CHANNEL_TYPE.CURSOR,
      onMessage: (type, reader) => this.#handle(type, reader),
    });
  }

  /** For client mode, in which the server does not say where the pointer went. One that the guest hides stays so. */
  follow(position: Point): void {
    if (!this.#hidden) this.#move(position);
  }

  #handle(type: number, reader: Reader): void {
    switch (type) {
      case SERVER.INIT:
      case SERVER.SET: {
        const position = reader.point16();
        if (type === SERVER.INIT) reader.skip(TRAIL_SIZE);
        const visible = reader.u8() !== 0;
        return this.#set(position, visible, this.#readShape(reader));
      }
      case SERVER.MOVE:
        return this.#move(reader.point16());
      case SERVER.HIDE:
      case SERVER.RESET:
        return this.#hide();
      case SERVER.INVAL_ONE:
        return void this.#shapes.delete(reader.u64());
      case SERVER.INVAL_ALL:
        return this.#shapes.clear();
    }
  }

  #readShape(reader: Reader): Shape | null {
    const flags = reader.u16();
    if (flags & SHAPE_FLAG.NONE) return null;
    const id = reader.u64();
    if (flags & SHAPE_FLAG.FROM_CACHE) return this.#shapes.get(id) ?? null;
    const shape = this.#decodeShape(reader);
    if (flags & SHAPE_FLAG.CACHE_ME) keep(this.#shapes, id, shape);
    return shape;
  }

  #decodeShape(reader: Reader): Shape | null {
    const type = reader.u8();
    const [w, h, hotX, hotY] = [reader.u16(), reader.u16(), reader.u16(), reader.u16()];
    const stride = w * BYTES_PER_PIXEL;
    if (type === CURSOR_TYPE_ALPHA && !reader.remaining) return null;
    if (type !== CURSOR_TYPE_ALPHA || reader.remaining < h * stride) {
      this.#context.warn(`未支持的光标类型 type=${type}（仅支持 ALPHA 光标）`);
      return null;
    }
    const rgba = bitmapToRgba(
      reader.bytes(h * stride),
      BITMAP_FORMAT.FMT_RGBA,
      BITMAP_FLAG.TOP_DOWN,
      w,
      h,
      stride,
    );
    return { w, h, hotX, hotY, rgba };
  }

  #set(position: Point, visible: boolean, shape: Shape | null): void {
    if (!shape) return this.#hide();
    // The window needs it even while it is not visible: the next move shows it.
    const { rgba, ...size } = shape;
    this.#context.emit({ op: 'cursor', ...position, ...size }, rgba);
    this.#hidden = false;
    if (!visible) this.#hide();
  }

  #move(position: Point): void {
    this.#hidden = false;
    this.#context.emit({ op: 'cursorpos', ...position });
  }

  #hide(): void {
    this.#hidden = true;
    this.#context.emit({ op: 'cursorhide' });
  }
}
