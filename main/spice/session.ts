import { randomUUID } from 'node:crypto';
import type { SpiceInputMessage, SpiceSessionTarget, SpiceState } from '@bridge/spice';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { checkNodeId } from '../transport/address';
import { dialAgentWs } from '../transport/agent-socket';
import { SpcChannel } from './channel';
import type { SpiceChannelContext } from './context';
import { CursorSession } from './cursor';
import { DisplaySession } from './display';
import { InputSession, MOUSE_MODE } from './inputs';
import { CHANNEL_TYPE } from './link';
import { Reader } from './reader';
import { u16 } from './writer';

const TITLE = 'SPICE';

/** The main channel's messages. */
const SERVER = { MAIN_INIT: 103, MOUSE_MODE: 105 } as const;
const CLIENT = { ATTACH_CHANNELS: 104, MOUSE_MODE_REQUEST: 105 } as const;

/** A machine's screen answers at once, or never: a frozen machine accepts the connection and stays silent. */
export const SCREEN_TIMEOUT = 30_000;

export interface SpiceSessionOptions {
  onOp: SpiceChannelContext['emit'];
  /** "closed" comes last, and once. */
  onStatus(state: SpiceState, message: string): void;
  /** Logs every image, and messages of unknown types. */
  diagnostic?: boolean;
}

/** One connection to a machine's screen: four channels, each on a WebSocket to the node's agent. */
export class SpiceSession {
  /** Tells the agent which WebSockets belong together. */
  readonly sessionId = randomUUID();

  readonly #target: SpiceSessionTarget;
  readonly #onStatus: SpiceSessionOptions['onStatus'];
  readonly #context: SpiceChannelContext;
  readonly #inputs: InputSession;
  readonly #cursor: CursorSession;
  readonly #channels: SpcChannel[] = [];
  readonly #warned = new Set<string>();
  #displayChannel?: SpcChannel;
  #state: SpiceState = 'connecting';
  #stopTyping?: () => void;
  #patience?: NodeJS.Timeout;

  constructor(target: SpiceSessionTarget, { onOp, onStatus, diagnostic = false }: SpiceSessionOptions) {
    const log = (text: string) => logger.info(TITLE, text);
    this.#target = target;
    this.#onStatus = onStatus;
    this.#context = {
      dial: () => this.#dial(),
      password: '',
      emit: (op, bytes) => {
        if (this.#state !== 'closed') onOp(op, bytes);
      },
      log,
      warn: (text) => this.#warnOnce(text),
      debug: diagnostic ? log : undefined,
      onError: (error) => this.die(error.message),
    };
    this.#inputs = new InputSession(this.#context);
    this.#cursor = new CursorSession(this.#context);
  }

  /** Ends the session and throws when the node cannot be dialled at all. */
  start(): void {
    this.#setState('connecting', `连接 ${this.#target.instanceName} 的图形控制台…`);
    this.#patience = setTimeout(() => this.die('图形控制台 30 秒内没有应答'), SCREEN_TIMEOUT);
    try {
      const main = new SpcChannel('main', CHANNEL_TYPE.MAIN, 0, {
        ...this.#context,
        onReady: (channel) => channel.sendMessage(CLIENT.ATTACH_CHANNELS),
        onMessage: (type, body, channel) => this.#handle(type, new Reader(body), channel),
      });
      this.#channels.push(main);
    } catch (error) {
      this.die(messageOf(error));
      throw error;
    }
  }

  /** Only the display rests while the window catches up; keys and mouse go on. */
  pause(): void {
    this.#displayChannel?.socket.pause();
  }

  resume(): void {
    this.#displayChannel?.socket.resume();
  }

  handleInput(input: SpiceInputMessage): void {
    if (this.#state !== 'connected') return;
    try {
      this.#forward(input);
    } catch (error) {
      this.#context.warn(`输入转发失败: ${messageOf(error)}`);
    }
  }

  die(reason: string): void {
    if (this.#state === 'closed') return;
    clearTimeout(this.#patience);
    this.#stopTyping?.();
    this.#context.warn(`会话结束（${this.#target.instanceName}）: ${reason}`);
    this.#setState('closed', reason);
    for (const channel of this.#channels) channel.close();
  }

  /** A server that sends what cannot be read does so thousands of times. Texts that differ in numbers count as one. */
  #warnOnce(text: string): void {
    const kind = text.replace(/0x[\da-f]+|\d+/g, '#');
    if (this.#warned.has(kind)) return;
    this.#warned.add(kind);
    logger.warning(TITLE, text);
  }

  #setState(state: SpiceState, message: string): void {
    this.#state = state;
    this.#onStatus(state, message);
  }

  #dial() {
    const { nodeId, instanceName } = this.#target;
    const subpath = `/virt/instances/${encodeURIComponent(instanceName)}/vnc/ws?session=${this.sessionId}`;
    return dialAgentWs(checkNodeId(nodeId), subpath);
  }

  #handle(type: number, reader: Reader, main: SpcChannel): void {
    if (type === SERVER.MAIN_INIT && this.#state === 'connecting') this.#begin(reader, main);
    if (type === SERVER.MOUSE_MODE) this.#followMouseMode(reader.u16(), reader.u16(), main);
  }

  #begin(init: Reader, main: SpcChannel): void {
    const connectionId = init.u32();
    init.skip(4); // how many display channels there are
    const supported = init.u32();
    const current = init.u32();
    this.#context.log(`MAIN_INIT: session_id=${connectionId}, 鼠标模式掩码=${supported}, 当前=${current}`);
    this.#context.emit({ op: 'hello', mouseModes: supported, current, instance: this.#target.instanceName });
    clearTimeout(this.#patience);
    this.#setState('connected', '已连接');
    this.#followMouseMode(supported, current, main);

    this.#channels.push(this.#inputs.connect(connectionId));
    this.#displayChannel = new DisplaySession(this.#context).connect(connectionId);
    this.#channels.push(this.#displayChannel);
    this.#channels.push(this.#cursor.connect(connectionId));
  }

  /** A guest with a tablet needs client mode, and the server never enters it unasked. */
  #followMouseMode(supported: number, current: number, main: SpcChannel): void {
    this.#inputs.setMouseMode(current);
    if (supported & MOUSE_MODE.CLIENT && current !== MOUSE_MODE.CLIENT)
      main.sendMessage(CLIENT.MOUSE_MODE_REQUEST, u16(MOUSE_MODE.CLIENT));
  }

  #forward(input: SpiceInputMessage): void {
    const inputs = this.#inputs;
    switch (input.t) {
      case 'key':
        return inputs.key(input.code, input.down);
      case 'motion':
        return inputs.mouseMotion(input.dx, input.dy);
      case 'abs':
        inputs.mousePosition(input.x, input.y);
        if (inputs.clientMode) this.#cursor.follow({ x: input.x, y: input.y });
        return;
      case 'button':
        return inputs.mouseButton(input.button, input.down);
      case 'wheel':
        return inputs.mouseWheel(input.dir);
      case 'release':
        return inputs.releaseAll();
      case 'type':
        if (typeof input.text !== 'string') return;
        this.#stopTyping?.();
        this.#stopTyping = inputs.typeText(input.text);
    }
  }
}
