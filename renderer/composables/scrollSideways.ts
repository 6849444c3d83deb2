/** For the `wheel` of a strip of tabs: an ordinary mouse reaches those that do not fit. */
export function scrollSideways(event: WheelEvent): void {
  const strip = event.currentTarget as Element;
  if (!event.deltaY || strip.scrollWidth - strip.clientWidth <= 1) return;
  event.preventDefault();
  strip.scrollLeft += event.deltaY;
}
