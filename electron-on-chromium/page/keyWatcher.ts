/// <reference lib="dom" />
// Shows the application each key before the page gets it. Runs in the watcher's world, and only while somebody listens.
import { KEY_QUESTION, type KeyInput, type WatcherReport } from '../messages';

declare const reportToMain: (report: string) => void;

function inputOf(event: KeyboardEvent): KeyInput {
  return {
    type: event.type === 'keyup' ? 'keyUp' : 'keyDown',
    key: event.key,
    code: event.code,
    isAutoRepeat: event.repeat,
    isComposing: event.isComposing,
    shift: event.shiftKey,
    control: event.ctrlKey,
    alt: event.altKey,
    meta: event.metaKey,
  };
}

/** With the release of its modifiers, which by then no longer count as held. */
const isShortcut = ({ key, control, alt, meta }: KeyInput) =>
  control || alt || meta || /^(F\d+|Escape|Control|Alt|Meta)$/.test(key);

/** The page stands still until the main process has answered; no other kind of question can be waited for. */
function isKept(input: KeyInput) {
  const question = new XMLHttpRequest();
  const url = new URL(KEY_QUESTION, location.href);
  url.search = encodeURIComponent(JSON.stringify(input));
  question.open('GET', url, false);
  try {
    question.send();
    return question.responseText === 'kept';
  } catch {
    return false;
  }
}

function show(event: KeyboardEvent) {
  if (!event.isTrusted) return;
  const input = inputOf(event);
  // Typing must not wait, and nobody keeps plain letters from a page.
  if (!isShortcut(input)) return reportToMain(JSON.stringify({ kind: 'key', input } satisfies WatcherReport));
  if (!isKept(input)) return;
  event.preventDefault();
  event.stopImmediatePropagation();
}

if (self === top) {
  addEventListener('keydown', show, { capture: true });
  addEventListener('keyup', show, { capture: true });
}
