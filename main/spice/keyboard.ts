const EXTENDED_PREFIX = 0xe0;
const BREAK_BIT = 0x80;

/** The keys of scan code set 1 from 0x01 to 0x53, by the names that keyboard events give them. */
const KEYS_IN_ORDER = `
  Escape Digit1 Digit2 Digit3 Digit4 Digit5 Digit6 Digit7 Digit8 Digit9 Digit0 Minus Equal Backspace
  Tab KeyQ KeyW KeyE KeyR KeyT KeyY KeyU KeyI KeyO KeyP BracketLeft BracketRight Enter
  ControlLeft KeyA KeyS KeyD KeyF KeyG KeyH KeyJ KeyK KeyL Semicolon Quote Backquote
  ShiftLeft Backslash KeyZ KeyX KeyC KeyV KeyB KeyN KeyM Comma Period Slash ShiftRight
  NumpadMultiply AltLeft Space CapsLock F1 F2 F3 F4 F5 F6 F7 F8 F9 F10 NumLock ScrollLock
  Numpad7 Numpad8 Numpad9 NumpadSubtract Numpad4 Numpad5 Numpad6 NumpadAdd
  Numpad1 Numpad2 Numpad3 Numpad0 NumpadDecimal`
  .trim()
  .split(/\s+/);

const EXTENDED_KEYS = {
  NumpadEnter: 0x1c,
  ControlRight: 0x1d,
  NumpadDivide: 0x35,
  AltRight: 0x38,
  Home: 0x47,
  ArrowUp: 0x48,
  PageUp: 0x49,
  ArrowLeft: 0x4b,
  ArrowRight: 0x4d,
  End: 0x4f,
  ArrowDown: 0x50,
  PageDown: 0x51,
  Insert: 0x52,
  Delete: 0x53,
  MetaLeft: 0x5b,
  MetaRight: 0x5c,
  ContextMenu: 0x5d,
};

const MAKE_CODES = new Map<string, number[]>([
  ...KEYS_IN_ORDER.map((code, index): [string, number[]] => [code, [index + 1]]),
  ['F11', [0x57]],
  ['F12', [0x58]],
  ...Object.entries(EXTENDED_KEYS).map(([code, byte]): [string, number[]] => [code, [EXTENDED_PREFIX, byte]]),
]);

/** What a PC keyboard sends when the key is pressed or released; nothing for a key that it does not have. */
export function scanCodesOf(code: string, down: boolean): number[] {
  const make = MAKE_CODES.get(code) ?? [];
  return down ? make : make.map((byte) => (byte === EXTENDED_PREFIX ? byte : byte | BREAK_BIT));
}

/** What each key of the US layout types, without Shift and with it. */
const US_LAYOUT: Record<string, string> = {
  ...Object.fromEntries([...')!@#$%^&*('].map((sign, digit) => [`Digit${digit}`, `${digit}${sign}`])),
  ...Object.fromEntries(
    [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map((key) => [`Key${key}`, key.toLowerCase() + key]),
  ),
  Minus: '-_',
  Equal: '=+',
  BracketLeft: '[{',
  BracketRight: ']}',
  Semicolon: ';:',
  Quote: `'"`,
  Backquote: '`~',
  Backslash: '\\|',
  Comma: ',<',
  Period: '.>',
  Slash: '/?',
  Enter: '\n',
  Tab: '\t',
  Space: ' ',
};

const KEYS_BY_CHARACTER = new Map(
  Object.entries(US_LAYOUT).flatMap(([code, characters]) =>
    [...characters].map((character, index) => [character, { code, shift: index === 1 }] as const),
  ),
);

export const charToKey = (character: string) => KEYS_BY_CHARACTER.get(character);
