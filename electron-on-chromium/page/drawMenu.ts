/// <reference lib="dom" />
// A menu, drawn over the page. The page keeps its focus and its selection meanwhile.
import type { MenuEntry } from '../messages';

interface MenuOptions {
  x: number;
  y: number;
  parent?: Element;
  /** Receives the index of the chosen entry, if one was chosen. */
  onClose(chosen?: number): void;
}

const STYLE = `
  [role='menu'] {
    position: fixed; inset: auto; margin: 0; padding: 4px; min-width: 160px; box-sizing: border-box;
    max-height: 100vh; overflow-y: auto; overscroll-behavior: contain; color-scheme: dark;
    border: 1px solid #4a4f5c; border-radius: 6px; background: #24272f; color: #e6e8ee;
    box-shadow: 0 6px 20px #0008; font: 13px/1 system-ui, sans-serif; user-select: none; cursor: default;
  }
  [role='menuitem'] { display: block; padding: 8px 24px 8px 12px; border-radius: 4px; white-space: nowrap; }
  [role='menuitem'][data-current] { background: #3b66c9; color: #fff; }
  [role='menuitem'][aria-disabled='true'] { color: #878d9b; }
  [role='separator'] { height: 1px; margin: 4px 6px; background: #41454f; }
`;

/**
 * Holds the close function of the menu on screen, and undefined while there is none. Being one
 * variable for the module, it allows a single menu at a time.
 */
let closeOpenMenu: (() => void) | undefined;
export const isMenuOpen = () => closeOpenMenu !== undefined;
export const closeMenu = () => closeOpenMenu?.();

function createItem({ label, type, enabled, checked }: MenuEntry) {
  const item = document.createElement('div');
  item.role = type === 'separator' ? 'separator' : 'menuitem';
  if (type === 'separator') return item;
  item.textContent = checked ? `✓ ${label}` : label;
  item.ariaDisabled = String(!enabled);
  return item;
}

export function drawMenu(
  entries: MenuEntry[],
  { x, y, parent = document.documentElement, onClose }: MenuOptions,
) {
  // A menu that is still open ends first, so its own onClose runs, without an index, before the
  // new one is built.
  closeMenu();
  const host = document.createElement('div');
  const menu = document.createElement('div');
  const style = new CSSStyleSheet(); // allowed by every security policy, unlike a style element
  style.replaceSync(STYLE);
  const shadow = host.attachShadow({ mode: 'open' });
  shadow.adoptedStyleSheets = [style];
  shadow.append(menu);
  menu.role = 'menu';
  menu.popover = 'manual'; // above everything, dialogs of the page included
  const items = entries.map(createItem);
  menu.append(...items);
  parent.append(host);
  menu.showPopover();
  // Measured only after showPopover, since a popover that is not shown has a width of 0. In a
  // window 800 wide, a menu of 200 asked for at x 700 moves to 600. One wider than the window
  // would get a negative place, which the outer max turns into 0.
  menu.style.left = `${Math.max(0, Math.min(x, innerWidth - menu.offsetWidth))}px`;
  menu.style.top = `${Math.max(0, Math.min(y, innerHeight - menu.offsetHeight))}px`;

  const listening = new AbortController();
  // Separators have no ariaDisabled at all, so they drop out together with the disabled entries.
  // From here on two numberings exist: current counts within usable, while onClose receives a
  // place within items, which is also the place in entries.
  const usable = items.filter((item) => item.ariaDisabled === 'false');
  let current = -1;

  function close(chosen?: number) {
    // The window's listeners must go with the menu, or they would go on swallowing keys.
    // closeOpenMenu is cleared before onClose runs, so that a callback which opens another menu
    // does not have its new close function wiped.
    listening.abort();
    host.remove();
    closeOpenMenu = undefined;
    onClose(chosen);
  }
  // An index outside usable, such as -1, only takes the old highlight away.
  function highlight(index: number) {
    usable[current]?.removeAttribute('data-current');
    current = index;
    usable[current]?.setAttribute('data-current', '');
    usable[current]?.scrollIntoView({ block: 'nearest' });
  }
  const itemOf = (event: Event) =>
    event.composedPath().find((target) => items.includes(target as HTMLDivElement));
  const choose = (item?: EventTarget) => {
    // A separator, a disabled entry or no entry at all is not in usable, and then the menu stays
    // open.
    if (usable.includes(item as HTMLDivElement)) close(items.indexOf(item as HTMLDivElement));
  };

  const keys: Record<string, () => void> = {
    Escape: () => close(),
    Tab: () => close(),
    // With three usable entries, 2 leads to 3 % 3 = 0, and the starting value -1 leads to 0 as
    // well.
    ArrowDown: () => highlight((current + 1) % usable.length),
    ArrowUp: () => highlight(current <= 0 ? usable.length - 1 : current - 1),
    Home: () => highlight(0),
    End: () => highlight(usable.length - 1),
    Enter: () => choose(usable[current]),
    ' ': () => choose(usable[current]),
  };
  function swallow(event: Event) {
    event.preventDefault();
    event.stopImmediatePropagation();
  }

  const options = { capture: true, signal: listening.signal };
  addEventListener(
    'keydown',
    (event) => {
      // Swallowed before the lookup, so keys that mean nothing to the menu do not reach the page's
      // elements either.
      swallow(event);
      keys[event.key]?.();
    },
    options,
  );
  addEventListener(
    'pointerdown',
    (event) => {
      // The shadow root is open, so the path seen from the window includes the menu. A press
      // outside is not swallowed: it closes the menu and still goes on to the page.
      if (!event.composedPath().includes(menu)) close();
    },
    options,
  );
  // Cancelling mousedown is what keeps the focus and the selection where they were.
  for (const type of ['mousedown', 'mouseup', 'contextmenu'] as const) menu.addEventListener(type, swallow);
  menu.addEventListener('pointermove', (event) => highlight(usable.indexOf(itemOf(event) as HTMLDivElement)));
  menu.addEventListener('click', (event) => {
    swallow(event);
    choose(itemOf(event));
  });
  // Not captured, so the blur of a single element, which does not bubble, leaves the menu open;
  // only the window's own blur closes it.
  addEventListener('blur', () => close(), { signal: listening.signal });
  closeOpenMenu = close;
  // Starts at the checked entry and scrolls it into view; without a usable checked one findIndex
  // gives -1 and nothing is highlighted.
  highlight(usable.findIndex((item) => entries[items.indexOf(item)]?.checked));
}
