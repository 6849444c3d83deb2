import { MAX_TYPED_LENGTH, MOUSE_BUTTON } from '@bridge/spice';
import type { SpcChannel } from './channel';
import { joinSession, type SpiceChannelContext } from './context';
import { charToKey, scanCodesOf } from './keyboard';
import { CHANNEL_TYPE } from './link';
import type { Point } from './reader';
import { i32, pack, u16, u32, u8 } from './writer';

const CLIENT = {
  KEY_DOWN: 101,
  KEY_UP: 102,
  MOUSE_MOTION: 111,
  MOUSE_POSITION: 112,
  MOUSE_PRESS: 113,
  MOUSE_RELEASE: 114,
} as const;

/** In server mode the guest moves its pointer by relative motion; in client mode it is told the position. */
export const MOUSE_MODE = { SERVER: 1, CLIENT: 2 } as const;

/** The wheel's two buttons have no bit in the button state. */
const BUTTON_BITS = new Map<number, number>([
  [MOUSE_BUTTON.LEFT, 1],
  [MOUSE_BUTTON.MIDDLE, 2],
  [MOUSE_BUTTON.RIGHT, 4],
]);
const DISPLAY_ID = 0;

/** Milliseconds for each character. Any faster, and the guest's keyboard queue runs over. */
const TYPING_PACE = 8;

/** Sends keyboard and mouse on the inputs channel; nothing while that is not ready. */
export class InputSession {
  readonly #context: SpiceChannelContext;
  #channel?: SpcChannel;
  #clientMode = false;
  #buttonState = 0;
  #position?: Point;
  readonly #keysDown = new Set<string>();

  constructor(context: SpiceChannelContext) {
    this.#context = context;
  }

  connect(sessionId: number): SpcChannel {
    this.#channel = joinSession(this.#context, sessionId, { name: 'inputs', type: CHANNEL_TYPE.INPUTS });
    return this.#channel;
  }

  get clientMode(): boolean {
    return this.#clientMode;
  }

  /** The mode that the server is in now: it ignores what belongs to the other. */
  setMouseMode(current: number): void {
    this.#clientMode = current === MOUSE_MODE.CLIENT;
  }

  key(code: string, down: boolean): void {
    if (down) this.#keysDown.add(code);
    else this.#keysDown.delete(code);
    for (const byte of scanCodesOf(code, down)) this.#send(down ? CLIENT.KEY_DOWN : CLIENT.KEY_UP, u32(byte));
  }

  keyCombo(code: string, shift: boolean): void {
    if (shift) this.key('ShiftLeft', true);
    this.key(code, true);
    this.key(code, false);
    if (shift) this.key('ShiftLeft', false);
  }

  /** Returns a function that stops the typing. */
  typeText(text: string): () => void {
    const characters = text.slice(0, MAX_TYPED_LENGTH);
    let typed = 0;
    const stop = () => clearInterval(timer);
    const timer = setInterval(() => {
      if (typed === characters.length || this.#channel?.closed) return stop();
      const key = charToKey(characters.charAt(typed++));
      if (key) this.keyCombo(key.code, key.shift);
    }, TYPING_PACE);
    return stop;
  }

  mouseMotion(dx: number, dy: number): void {
    if (this.#clientMode) return;
    this.#send(CLIENT.MOUSE_MOTION, i32(Math.trunc(dx)), i32(Math.trunc(dy)), u16(this.#buttonState));
  }

  mousePosition(x: number, y: number): void {
    this.#position = { x: Math.trunc(x), y: Math.trunc(y) };
    this.#sendPosition();
  }

  mouseButton(button: number, down: boolean): void {
    const bit = BUTTON_BITS.get(button) ?? 0;
    this.#buttonState = down ? this.#buttonState | bit : this.#buttonState & ~bit;
    this.#send(down ? CLIENT.MOUSE_PRESS : CLIENT.MOUSE_RELEASE, u8(button), u16(this.#buttonState));
    this.#sendPosition();
  }

  mouseWheel(dir: string): void {
    const button = dir === 'up' ? MOUSE_BUTTON.UP : MOUSE_BUTTON.DOWN;
    this.mouseButton(button, true);
    this.mouseButton(button, false);
  }

  /** Releases every key and button that is down. */
  releaseAll(): void {
    for (const code of this.#keysDown) this.key(code, false);
    for (const [button, bit] of BUTTON_BITS) if (this.#buttonState & bit) this.mouseButton(button, false);
  }

  #sendPosition(): void {
    if (!this.#clientMode || !this.#position) return;
    const { x, y } = this.#position;
    this.#send(CLIENT.MOUSE_POSITION, u32(x), u32(y), u16(this.#buttonState), u8(DISPLAY_ID));
  }

  #send(type: number, ...fields: Buffer[]): void {
    if (this.#channel?.ready) this.#channel.sendMessage(type, pack(...fields));
  }
}
