/**
 * For the `dblclick` of a window's title bar: maximises or restores the window.
 * Two quick presses of a button on the bar are meant for the button alone.
 */
export function maximizeOnDoubleClick(event: MouseEvent): void {
  if (!(event.target as Element).closest('button')) void api.windowMaximize();
}

/** For the `wheel` of a strip of tabs: an ordinary mouse reaches those that do not fit. */
export function scrollSideways(event: WheelEvent): void {
  const strip = event.currentTarget as Element;
  if (!event.deltaY || strip.scrollWidth - strip.clientWidth <= 1) return;
  event.preventDefault();
  strip.scrollLeft += event.deltaY;
}
