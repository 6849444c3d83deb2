/// <reference lib="dom" />
// A window of Electron without a menu has no shortcuts. Chromium has dozens (close, reload, new tab, print …) and acts
// on every key that the page leaves alone, so those are cancelled once the page has had them.

const isMac = navigator.platform.startsWith('Mac');
/** Select all, copy, paste, cut, redo, undo; on macOS also hide, minimize and quit. */
const PLAIN_LETTERS = isMac ? 'ACVXYZHMQ' : 'ACVXYZ';
/** Paste without formatting, redo. */
const SHIFTED_LETTERS = 'VZ';
const CARET_KEYS = /^(Arrow\w+|Home|End|Backspace|Insert|Enter| )$/;

function editsText({ key, keyCode, shiftKey }: KeyboardEvent): boolean {
  // The key code names the Latin letter on every keyboard layout.
  const letters = shiftKey ? SHIFTED_LETTERS : PLAIN_LETTERS;
  return (
    letters.includes(String.fromCharCode(keyCode)) || CARET_KEYS.test(key) || (key === 'Delete' && !shiftKey)
  );
}

function isBrowserShortcut(event: KeyboardEvent): boolean {
  const { key, ctrlKey, metaKey, altKey, shiftKey } = event;
  // AltGr and Option type characters.
  if (altKey) return !isMac && !ctrlKey && /^(ArrowLeft|ArrowRight|Home)$/.test(key);
  if (isMac ? metaKey : ctrlKey) return !editsText(event);
  if (key === 'Escape') return shiftKey;
  // Shift+F10 opens the context menu.
  if (key === 'F10') return !shiftKey;
  return /^(F\d+|Browser\w+)$/.test(key);
}

/** Editors ignore a cancelled key, so it is cancelled only where it ends: where the page stops it, or at the window. */
function cancelAfterPage(event: KeyboardEvent) {
  const listening = new AbortController();
  function cancelIfLast(passing: Event) {
    const isLast =
      passing.cancelBubble ||
      (passing.currentTarget === window && passing.eventPhase > Event.CAPTURING_PHASE);
    if (passing === event && isLast) event.preventDefault();
  }
  for (const target of event.composedPath()) {
    for (const capture of [true, false])
      target.addEventListener('keydown', cancelIfLast, { capture, signal: listening.signal });
  }
  setTimeout(() => listening.abort());
}

addEventListener(
  'keydown',
  (event) => {
    if (isBrowserShortcut(event)) cancelAfterPage(event);
  },
  { capture: true },
);
