import { clamp, useEventListener } from '@vueuse/core';
import { watch, type Ref } from 'vue';
import { MOUSE_BUTTON } from '@bridge/spice';

/** By the number that mouse events give. Back and forward act as the left one. */
const BTN = [MOUSE_BUTTON.LEFT, MOUSE_BUTTON.MIDDLE, MOUSE_BUTTON.RIGHT];
/** Of a key that an input method has taken. */
const INPUT_METHOD_KEY_CODE = 229;

export interface CaptureOptions {
  /** The session has ended. */
  closed: () => boolean;
  onLockGranted: () => void;
  onLockRefused: () => void;
}

/**
 * Sends keyboard and mouse to the machine from a click on the frame until Esc ends the pointer lock. Where the lock is
 * refused, hover mode stands in for it until one is granted.
 */
export function useCapture(
  frame: Readonly<Ref<HTMLElement | null>>,
  screen: Readonly<Ref<HTMLCanvasElement | null>>,
  { closed, onLockGranted, onLockRefused }: CaptureOptions,
): void {
  const send = api.spiceSendInput;
  let hoverMode = false;
  /** In pixels of the machine's screen. Under the lock, events tell only how far the mouse has moved. */
  let pointer = { x: 0, y: 0 };

  const isLocked = () => document.pointerLockElement === screen.value;
  const captureActive = () => !closed() && (isLocked() || hoverMode);
  /** The releases that follow would go to another window, or to none. */
  const releaseAll = () => send({ t: 'release' });
  const sendPosition = () => send({ t: 'abs', x: Math.floor(pointer.x), y: Math.floor(pointer.y) });

  function trackPointer(event: MouseEvent): void {
    const { width, height } = screen.value!;
    const shown = screen.value!.getBoundingClientRect();
    const [scaleX, scaleY] = [width / shown.width, height / shown.height];
    const [x, y] = isLocked()
      ? [pointer.x + event.movementX * scaleX, pointer.y + event.movementY * scaleY]
      : [(event.clientX - shown.left) * scaleX, (event.clientY - shown.top) * scaleY];
    pointer = { x: clamp(x, 0, width - 1), y: clamp(y, 0, height - 1) };
  }

  async function capture(click: MouseEvent): Promise<void> {
    frame.value!.focus();
    if (document.pointerLockElement) return;
    trackPointer(click);
    try {
      await screen.value!.requestPointerLock();
    } catch {
      hoverMode = true;
      onLockRefused();
    }
    // A second click may come before any move.
    sendPosition();
  }

  function onLockChange(): void {
    if (!isLocked()) return releaseAll();
    hoverMode = false;
    if (closed()) document.exitPointerLock();
    else onLockGranted();
  }

  function onKey(event: KeyboardEvent, down: boolean): void {
    if (!captureActive()) return;
    event.preventDefault();
    if (event.isComposing || event.keyCode === INPUT_METHOD_KEY_CODE) return;
    // The main process has sent it already.
    if (event.key !== 'Meta') send({ t: 'key', code: event.code, down });
  }

  function onMove(event: MouseEvent): void {
    if (!captureActive() || !(isLocked() || event.target === screen.value)) return;
    const { movementX: dx, movementY: dy } = event;
    // Only the session knows which of the two the machine takes.
    if (dx || dy) send({ t: 'motion', dx, dy });
    trackPointer(event);
    sendPosition();
  }

  function onButton(event: MouseEvent, down: boolean): void {
    if (!captureActive()) return;
    event.preventDefault();
    send({ t: 'button', button: BTN[event.button] ?? MOUSE_BUTTON.LEFT, down });
  }

  function onWheel(event: WheelEvent): void {
    if (!captureActive()) return;
    event.preventDefault();
    send({ t: 'wheel', dir: event.deltaY < 0 ? 'up' : 'down' });
  }

  useEventListener(frame, 'click', capture);
  useEventListener(frame, 'keydown', (event) => onKey(event, true));
  useEventListener(frame, 'keyup', (event) => onKey(event, false));
  useEventListener(frame, 'mousedown', (event) => onButton(event, true));
  useEventListener(frame, 'wheel', onWheel, { passive: false });
  useEventListener(frame, 'contextmenu', (event) => event.preventDefault());
  useEventListener(frame, 'blur', releaseAll);
  useEventListener(window, 'blur', releaseAll);
  useEventListener(window, 'mouseup', (event) => onButton(event, false));
  useEventListener(document, 'mousemove', onMove);
  useEventListener(document, 'pointerlockchange', onLockChange);
  useEventListener(document, 'pointerlockerror', () => (hoverMode = true));
  // The pointer is needed for "重新连接".
  watch(closed, (isClosed) => isClosed && isLocked() && document.exitPointerLock());
}
