/// <reference lib="dom" />
// Stands in the pages of web views, and tells what a picture of them cannot show: the pointer's shape, copied text, and that the user has pressed something.
import type { WatcherReport } from '../messages';
import { drawSelectLists } from './selectList';

declare const reportToMain: (report: string) => void;
const report = (what: WatcherReport) => reportToMain(JSON.stringify(what));

drawSelectLists();

let cursor = '';
addEventListener(
  'pointermove',
  ({ target }) => {
    const shape = target instanceof Element ? getComputedStyle(target).cursor : 'auto';
    if (shape !== cursor) report({ kind: 'cursor', cursor: (cursor = shape) });
  },
  { capture: true, passive: true },
);

const PRESSES = { pointerdown: 'mouseDown', pointerup: 'mouseUp', keydown: 'keyDown' } as const;
for (const [name, type] of Object.entries(PRESSES))
  addEventListener(name, ({ isTrusted }) => isTrusted && report({ kind: 'press', type }), true);

for (const type of ['copy', 'cut'] as const) {
  addEventListener(type, ({ clipboardData, defaultPrevented }) => {
    const text = defaultPrevented ? clipboardData?.getData('text/plain') : String(getSelection());
    if (text) report({ kind: 'copied', text });
  });
}
