/// <reference lib="dom" />
// Hands the pointer and the keys that reach a web view's element on to its page.
import type { ViewInput } from '../messages';

type Send = (input: ViewInput) => void;
const BUTTONS = ['left', 'middle', 'right', 'back', 'forward'];

/**
 * One bit for each key: Alt 1, Ctrl 2, Meta 4, Shift 8. Ctrl with Shift gives 2 + 8 = 10.
 */
const modifiersOf = ({ altKey, ctrlKey, metaKey, shiftKey }: MouseEvent | KeyboardEvent) =>
  Number(altKey) | (Number(ctrlKey) << 1) | (Number(metaKey) << 2) | (Number(shiftKey) << 3);

function forwardPointer(canvas: HTMLCanvasElement, send: Send) {
  function dispatch(event: MouseEvent, params: object) {
    // Read anew for each event, since the canvas may have moved; a pointer at 150 over a canvas
    // that begins at 100 is sent as 50.
    const { left, top } = canvas.getBoundingClientRect();
    const place = { x: event.clientX - left, y: event.clientY - top, modifiers: modifiersOf(event) };
    send({ method: 'Input.dispatchMouseEvent', params: { ...place, ...params } });
  }
  const press = (type: string) => (event: MouseEvent) =>
    dispatch(event, {
      type,
      button: BUTTONS[event.button] ?? 'none',
      buttons: event.buttons,
      clickCount: event.detail || 1,
    });
  canvas.addEventListener('mousedown', press('mousePressed'));
  canvas.addEventListener('mouseup', press('mouseReleased'));
  canvas.addEventListener('mousemove', (event) => {
    // A move names no button of its own, so it is taken from the mask of held ones, whose bits for
    // middle and right stand in the other order than BUTTONS. The left button goes first, then the
    // right: buttons 6, right and middle together, gives 'right'.
    const held = [0, 2, 1].find((button) => event.buttons & [1, 4, 2][button]!);
    const button = event.buttons ? BUTTONS[held ?? 0] : 'none';
    dispatch(event, { type: 'mouseMoved', button, buttons: event.buttons });
  });
  canvas.addEventListener('contextmenu', (event) => event.preventDefault());
  canvas.addEventListener(
    'wheel',
    (event) => {
      // Keeps the surrounding page from scrolling too; this works only because the listener is
      // registered as not passive.
      event.preventDefault();
      dispatch(event, { type: 'mouseWheel', deltaX: event.deltaX, deltaY: event.deltaY });
    },
    { passive: false },
  );
}

/**
 * Gives the character a key types, or undefined for shortcuts and for named keys such as
 * ArrowLeft.
 */
function textOf({ key, ctrlKey, metaKey }: KeyboardEvent) {
  if (ctrlKey || metaKey) return undefined;
  if (key === 'Enter') return '\r';
  return key.length === 1 ? key : undefined;
}

/** The focus lies in a text field, so that input methods and pasted text arrive too. */
function forwardKeys(field: HTMLTextAreaElement, send: Send) {
  /** A key that waits for its character, of which an input method may have made another. */
  let pressed: object | undefined;
  const press = (type: 'keyDown' | 'keyUp') => (event: KeyboardEvent) => {
    const isPaste = event.ctrlKey && event.key.toLowerCase() === 'v';
    // These are left to the field: composed text arrives with compositionend and pasted text with
    // input, and both go out through insertText.
    if (event.isComposing || event.key === 'Process' || isPaste) return;
    const text = type === 'keyDown' ? textOf(event) : undefined;
    const params = {
      type: type === 'keyDown' && text === undefined ? 'rawKeyDown' : type,
      key: event.key,
      code: event.code,
      windowsVirtualKeyCode: event.keyCode,
      modifiers: modifiersOf(event),
      autoRepeat: event.repeat,
      text,
    };
    // A plain character is not sent yet, and its default stays allowed so that keypress follows
    // and typeCharacter sends it. Enter goes out at once, because its text '\r' differs from its
    // name, and so do combinations with Alt and releases, which have no text.
    if (text === event.key && !event.altKey) return void (pressed = params);
    event.preventDefault();
    send({ method: 'Input.dispatchKeyEvent', params });
  };
  function typeCharacter(event: KeyboardEvent) {
    // Keeps the character out of the field; otherwise the input event would send it a second time.
    event.preventDefault();
    const text = String.fromCharCode(event.charCode);
    // One that ends a word of the input method comes without a key.
    if (pressed) send({ method: 'Input.dispatchKeyEvent', params: { ...pressed, text } });
    else send({ method: 'Input.insertText', params: { text } });
    pressed = undefined;
  }
  function insertText() {
    if (field.value) send({ method: 'Input.insertText', params: { text: field.value } });
    // Emptied after each sending, so the next one holds new text only, and a further event for the
    // same text finds nothing to send.
    field.value = '';
  }
  field.addEventListener('keydown', press('keyDown'));
  field.addEventListener('keypress', typeCharacter);
  field.addEventListener('keyup', press('keyUp'));
  field.addEventListener('compositionend', insertText);
  field.addEventListener('input', (event) => {
    // During composition the field holds unfinished text, which must not go out.
    if (!(event as InputEvent).isComposing) insertText();
  });
}

export function forwardInput(canvas: HTMLCanvasElement, field: HTMLTextAreaElement, send: Send) {
  canvas.addEventListener('mousedown', (event) => {
    event.preventDefault(); // it would take the focus away again
    field.focus({ preventScroll: true });
  });
  forwardPointer(canvas, send);
  forwardKeys(field, send);
}
