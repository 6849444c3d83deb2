/// <reference lib="dom" />
// Chromium shows the list of a <select> in a window of its own, which is not in the picture of a web view.
import type { MenuEntry } from '../messages';
import { drawMenu, isMenuOpen } from './drawMenu';

type Line = HTMLOptionElement | HTMLOptGroupElement;

function dropDownOf(event: Event): HTMLSelectElement | undefined {
  // The first entry of the path is the element itself even inside an open shadow tree, where
  // target would name the host.
  const target = event.composedPath()[0];
  if (!(target instanceof HTMLSelectElement) || event.defaultPrevented) return undefined;
  // Lists with several visible rows are drawn within the page, so they need no menu.
  return target.multiple || target.size > 1 || target.disabled ? undefined : target;
}

function entryOf(line: Line): MenuEntry {
  const isOption = line instanceof HTMLOptionElement;
  // A group's label is listed but cannot be chosen. The selector also covers an option that is
  // disabled through its group.
  const enabled = isOption && !line.matches(':disabled');
  return { label: line.label, type: 'normal', enabled, checked: isOption && line.selected };
}

function choose(select: HTMLSelectElement, line?: Line) {
  if (!(line instanceof HTMLOptionElement) || line.selected) return;
  line.selected = true;
  // Setting selected from a script makes no events, so the page would not learn of the choice
  // without these two.
  select.dispatchEvent(new Event('input', { bubbles: true, composed: true }));
  select.dispatchEvent(new Event('change', { bubbles: true }));
}

function openList(event: Event) {
  const select = dropDownOf(event);
  if (!select) return;
  // Keeps Chromium's own list from opening, but also the focus that a press would give, which is
  // why focus follows.
  event.preventDefault();
  select.focus();
  // The index that the menu returns counts within this filtered array, so both drawMenu and choose
  // have to use it.
  const lines = [...select.querySelectorAll<Line>('option, optgroup')].filter(
    (line) => !line.hidden && getComputedStyle(line).display !== 'none',
  );
  const { left, bottom } = select.getBoundingClientRect();
  drawMenu(lines.map(entryOf), {
    x: left,
    y: bottom,
    // Outside a modal dialog nothing takes clicks.
    parent: select.closest('dialog') ?? undefined,
    onClose: (chosen) => chosen !== undefined && choose(select, lines[chosen]),
  });
}

const opensList = ({ key, altKey }: KeyboardEvent) =>
  [' ', 'Enter', 'F4'].includes(key) || (altKey && ['ArrowDown', 'ArrowUp'].includes(key));

export function drawSelectLists() {
  const first = { capture: true };
  let closesList = false;
  // pointerdown comes before mousedown, and this listener is older than the menu's own, so it
  // still sees the menu that the press is about to close. A press on the select of an open list
  // therefore closes the list and does not open it again.
  addEventListener('pointerdown', () => (closesList = isMenuOpen()), first);
  addEventListener(
    'mousedown',
    (event) => {
      if (event.button !== 0) return;
      if (!closesList) openList(event);
      else if (dropDownOf(event)) event.preventDefault();
    },
    first,
  );
  // With a menu open the key belongs to the menu; without the check, Enter would draw the list
  // anew instead of choosing.
  addEventListener('keydown', (event) => !isMenuOpen() && opensList(event) && openList(event), first);
}
