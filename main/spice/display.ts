import { SCREEN_SURFACE } from '@bridge/spice';
import type { SpcChannel } from './channel';
import { joinSession, type SpiceChannelContext } from './context';
import {
  copyBits,
  drawColor,
  drawCopy,
  drawFill,
  drawInvers,
  drawOpaque,
  drawStroke,
  drawText,
  type DrawingCommand,
  type DrawingContext,
} from './drawing';
import { checkPixelCount } from './images/rgba';
import { CHANNEL_TYPE } from './link';
import type { Reader } from './reader';
import { pack, u32, u64, u8 } from './writer';

const SERVER = {
  MODE: 101,
  MARK: 102,
  RESET: 103,
  COPY_BITS: 104,
  INVAL_LIST: 105,
  INVAL_ALL_PIXMAPS: 106,
  INVAL_PALETTE: 107,
  INVAL_ALL_PALETTES: 108,
  STREAM_CREATE: 122,
  STREAM_DATA: 123,
  STREAM_CLIP: 124,
  STREAM_DESTROY: 125,
  STREAM_DESTROY_ALL: 126,
  DRAW_FILL: 302,
  DRAW_OPAQUE: 303,
  DRAW_COPY: 304,
  DRAW_BLEND: 305,
  DRAW_BLACKNESS: 306,
  DRAW_WHITENESS: 307,
  DRAW_INVERS: 308,
  DRAW_ROP3: 309,
  DRAW_STROKE: 310,
  DRAW_TEXT: 311,
  DRAW_TRANSPARENT: 312,
  DRAW_ALPHA_BLEND: 313,
  SURFACE_CREATE: 314,
  SURFACE_DESTROY: 315,
} as const;
const CLIENT = { INIT: 101, PREFERRED_COMPRESSION: 103 } as const;

const COMPRESSION_LZ = 6;

/** Without room in either, the server never refers to an image that it has sent before. */
const INIT = pack(
  u8(1), // pixmap cache: id
  u64(0), // and size
  u8(0), // GLZ dictionary: id
  u32(1), // and window
);

const DRAWING_COMMANDS: Record<number, DrawingCommand> = {
  [SERVER.COPY_BITS]: copyBits,
  [SERVER.DRAW_FILL]: drawFill,
  [SERVER.DRAW_OPAQUE]: drawOpaque,
  [SERVER.DRAW_COPY]: drawCopy,
  [SERVER.DRAW_BLACKNESS]: drawColor([0, 0, 0]),
  [SERVER.DRAW_WHITENESS]: drawColor([255, 255, 255]),
  [SERVER.DRAW_INVERS]: drawInvers,
  [SERVER.DRAW_STROKE]: drawStroke,
  [SERVER.DRAW_TEXT]: drawText,
};

function readSize(reader: Reader) {
  const w = reader.u32();
  const h = reader.u32();
  checkPixelCount(w * h);
  return { w, h };
}

/** Turns the display channel into drawing operations. It keeps no picture: the window has the only one. */
export class DisplaySession {
  readonly #context: SpiceChannelContext;
  readonly #drawing: DrawingContext;

  constructor(context: SpiceChannelContext) {
    this.#context = context;
    this.#drawing = {
      emit: context.emit,
      debug: context.debug,
      palettes: new Map(),
      surfaces: new Map(),
      warn(msg) {
        context.warn(msg);
        context.emit({ op: 'warn', msg });
      },
    };
  }

  connect(sessionId: number): SpcChannel {
    return joinSession(this.#context, sessionId, {
      name: 'display',
      type: CHANNEL_TYPE.DISPLAY,
      onReady(channel) {
        // Left to itself the server sends QUIC, and it begins with the first picture as soon as it has the init.
        channel.sendMessage(CLIENT.PREFERRED_COMPRESSION, u8(COMPRESSION_LZ));
        channel.sendMessage(CLIENT.INIT, INIT);
      },
      onMessage: (type, reader) => this.#handle(type, reader),
    });
  }

  #handle(type: number, reader: Reader): void {
    const draw = DRAWING_COMMANDS[type];
    if (draw) return draw(reader, this.#drawing);

    const { emit, warn, debug, palettes } = this.#drawing;
    switch (type) {
      case SERVER.MODE:
        return emit({ op: 'mode', ...readSize(reader) });
      case SERVER.RESET:
        return emit({ op: 'reset' });
      case SERVER.SURFACE_CREATE:
        return this.#createSurface(reader);
      case SERVER.SURFACE_DESTROY:
        return this.#destroySurface(reader.u32());
      case SERVER.INVAL_PALETTE:
        return void palettes.delete(reader.u64());
      case SERVER.INVAL_ALL_PALETTES:
        return palettes.clear();
      case SERVER.MARK:
      case SERVER.INVAL_LIST:
      case SERVER.INVAL_ALL_PIXMAPS:
        return;
      case SERVER.STREAM_CREATE:
      case SERVER.STREAM_DATA:
      case SERVER.STREAM_CLIP:
      case SERVER.STREAM_DESTROY:
      case SERVER.STREAM_DESTROY_ALL:
        return warn('收到视频流消息（未支持视频流，动画区域可能残影）');
      case SERVER.DRAW_BLEND:
      case SERVER.DRAW_ROP3:
      case SERVER.DRAW_TRANSPARENT:
      case SERVER.DRAW_ALPHA_BLEND:
        return warn(`draw 指令 type=${type} 暂不支持`);
      default:
        debug?.(`display 未知消息 type=${type} size=${reader.remaining}`);
    }
  }

  #destroySurface(id: number): void {
    this.#drawing.surfaces.delete(id);
    this.#context.emit({ op: 'surface_destroy', id });
  }

  #createSurface(reader: Reader): void {
    const id = reader.u32();
    const size = readSize(reader);
    this.#drawing.surfaces.set(id, size.w * size.h);
    if (id === SCREEN_SURFACE) this.#context.emit({ op: 'mode', ...size });
    this.#context.emit({ op: 'surface', id, ...size });
  }
}
