/// <reference lib="dom" />
// The application's context menus, at the pointer.
import type { MenuEntry } from '../messages';
import { closeMenu, drawMenu } from './drawMenu';
import { internalIpc } from './ipcRenderer';

let pointer = { x: 0, y: 0 };
// Captured at the window, so the place is noted even if an element of the page stops the event.
for (const type of ['pointerdown', 'contextmenu'] as const) {
  addEventListener(type, ({ clientX, clientY }) => (pointer = { x: clientX, y: clientY }), { capture: true });
}

// The last noted place stands in when x or y is undefined.
internalIpc.on('menu:open', (_event, id: number, entries: MenuEntry[], x = pointer.x, y = pointer.y) => {
  drawMenu(entries, { x, y, onClose: (chosen) => internalIpc.send('menu:closed', id, chosen) });
});
internalIpc.on('menu:close', closeMenu);
