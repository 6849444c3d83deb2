import '@xterm/xterm/css/xterm.css';
import { FitAddon } from '@xterm/addon-fit';
import { Unicode11Addon } from '@xterm/addon-unicode11';
import { Terminal } from '@xterm/xterm';
import { cssVariable } from '@/lib/cssVariable';

export interface TerminalSize {
  rows: number;
  cols: number;
}

export interface EmulatorOptions extends Partial<TerminalSize> {
  /**
   * Whether a line feed also returns to the line's start. Output of a pseudo-terminal needs it off, and so does every
   * program that draws on the alternate screen, where it never counts.
   */
  convertEol?: boolean;
  /** The most rows, and the most columns, however large the place is. */
  maxSize?: number;
  onInput: (text: string) => void;
  /** Called with the size that fits the place, first and whenever it changes. Without it the first one stays. */
  onResize?: (size: TerminalSize) => void;
}

export type Emulator = ReturnType<typeof openEmulator>;

const isMac = navigator.platform.startsWith('Mac');

/** On a Mac, Command-V pastes and Ctrl-V belongs to what runs in the terminal. */
const pastesWithCtrl = !isMac;

const isPaste = ({ key, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  pastesWithCtrl && key.toLowerCase() === 'v' && ctrlKey && !altKey && !metaKey;

/** Stands in for the code of a key that an input method has taken. */
const TAKEN_KEY = 229;

/** A key that types: only what follows it, a character or a word of the input method, tells what. */
const isTextKey = ({ type, key, keyCode, isComposing, repeat, ctrlKey, altKey, metaKey }: KeyboardEvent) =>
  type === 'keydown' &&
  (isComposing ||
    keyCode === TAKEN_KEY ||
    ['Dead', 'AltGraph'].includes(key) ||
    // While a letter is held, a Mac offers accents for it, and no character follows its repetitions.
    (key.length === 1 && !ctrlKey && !altKey && !metaKey && !(isMac && repeat && /\p{L}/u.test(key))));

/** Ctrl with a letter, `[`, `\` or `]`. The last five bits of such a key's code are the control character. */
function isControlCharacter({ type, keyCode, ctrlKey, shiftKey, altKey, metaKey }: KeyboardEvent): boolean {
  const hasCharacter = (keyCode >= 65 && keyCode <= 90) || (keyCode >= 219 && keyCode <= 221);
  return type === 'keydown' && hasCharacter && ctrlKey && !shiftKey && !altKey && !metaKey;
}

/**
 * Sends what input methods, emoji panels and the like put into the hidden field. The emulator would look there later,
 * when the next characters have already been sent.
 */
function sendInsertedText(terminal: Terminal): void {
  const parent = terminal.element!;
  function send(text: string | null): void {
    terminal.textarea!.value = '';
    if (text) terminal.input(text);
  }
  function onInput(event: Event): void {
    const { inputType, data, isComposing } = event as InputEvent;
    event.stopPropagation();
    if (!isComposing) send(inputType === 'insertText' ? data : null);
  }
  // A word is drawn at the cursor while it is composed, which may have been scrolled out of sight.
  parent.addEventListener('compositionstart', () => terminal.scrollToBottom(), { capture: true });
  parent.addEventListener('compositionend', ({ data }) => send(data), { capture: true });
  parent.addEventListener('input', onInput, { capture: true });
}

const layerOf = (element: Element) => element.closest('.el-overlay');

/** A dialog that lies over the terminal has the keys, also after a click on a toast. */
function isCovered(place: HTMLElement): boolean {
  const { left, top } = place.getBoundingClientRect();
  const front = document.elementFromPoint(left, top);
  return !!front && layerOf(front) !== layerOf(place);
}

/**
 * Output that comes while the last piece is still being parsed is written as one: the emulator lets a frame be drawn
 * after every few pieces, and a flood of short ones would take several times as long.
 */
function joinWhileBusy(write: (output: string, parsed: () => void) => void) {
  let waiting = '';
  let current = Promise.resolve();
  let next: Promise<void> | undefined;

  function writeWaiting(): Promise<void> {
    const output = waiting;
    waiting = '';
    next = undefined;
    return (current = new Promise((parsed) => write(output, parsed)));
  }
  return (output: string): Promise<void> => {
    waiting += output;
    return (next ??= current.then(writeWaiting));
  };
}

/** A terminal that fills its place. Import this file only when one opens: it is large. */
export function openEmulator(place: HTMLElement, options: EmulatorOptions) {
  const { rows, cols, convertEol = true, maxSize = Infinity, onInput, onResize } = options;
  const terminal = new Terminal({
    rows,
    cols,
    convertEol,
    // For the widths of characters.
    allowProposedApi: true,
    cursorBlink: true,
    fontFamily: cssVariable('--mono'),
    fontSize: 13,
    // Its own handler would ask in English, and then try a window that no page may open.
    linkHandler: { activate() {} },
    minimumContrastRatio: 4.5,
    theme: {
      background: cssVariable('--glass-solid'),
      foreground: cssVariable('--text'),
      cursor: cssVariable('--ice'),
    },
  });
  const fitting = new FitAddon();
  terminal.loadAddon(fitting);
  // Emoji take two cells on every host.
  terminal.loadAddon(new Unicode11Addon());
  terminal.unicode.activeVersion = '11';
  terminal.buffer.onBufferChange(({ type }) => {
    terminal.options.convertEol = convertEol && type === 'normal';
  });
  terminal.attachCustomKeyEventHandler((event) => {
    // The emulator sends the character, which must not get into the field as well.
    if (event.type === 'keypress') event.preventDefault();
    // The page's own pasting follows, which the emulator takes as a paste.
    if (isPaste(event)) return false;
    // Some input methods leave Ctrl+C and the like to the program, also amid a word. The emulator would send that, too.
    if (event.isComposing && isControlCharacter(event)) {
      event.preventDefault();
      terminal.input(String.fromCharCode(event.keyCode & 31));
    }
    return !isTextKey(event);
  });
  terminal.onData((text) => {
    // A key that ends a composition sends its text once more, of which nothing is left.
    if (text) onInput(text);
  });
  terminal.onResize((size) => onResize?.(size));
  terminal.open(place);
  sendInsertedText(terminal);

  function fit(): void {
    const size = fitting.proposeDimensions();
    if (size?.cols && size.rows) terminal.resize(Math.min(size.cols, maxSize), Math.min(size.rows, maxSize));
  }
  fit();
  // The hidden field for input lies at the cursor.
  const showCursor = () => terminal.textarea?.scrollIntoView({ block: 'nearest', inline: 'nearest' });
  if (!onResize) terminal.onCursorMove(showCursor);
  const resizes = new ResizeObserver(onResize ? fit : showCursor);
  resizes.observe(place);

  let takesKeys = true;
  terminal.focus();
  /** A click beside the terminal, on the title or the shade, would leave the keys with nobody. */
  function takeIdleKeys(): void {
    const isIdle = document.activeElement!.contains(place) && getSelection()!.isCollapsed;
    if (takesKeys && isIdle && !isCovered(place)) terminal.focus();
  }
  document.addEventListener('click', takeIdleKeys);

  return {
    size: (): TerminalSize => ({ rows: terminal.rows, cols: terminal.cols }),
    /** Done when the terminal has taken it in. */
    write: joinWhileBusy((output, parsed) => terminal.write(output, parsed)),
    clear: () => terminal.clear(),
    focus(): void {
      takesKeys = true;
      terminal.focus();
    },
    blur(): void {
      takesKeys = false;
      terminal.blur();
    },
    dispose(): void {
      document.removeEventListener('click', takeIdleKeys);
      resizes.disconnect();
      terminal.dispose();
    },
  };
}
