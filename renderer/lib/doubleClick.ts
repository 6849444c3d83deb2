/**
 * Ends a double click in the dialog, or on the page, where it began. Its second click would otherwise answer or close
 * the question that the first one has just opened under the pointer.
 */
export function containDoubleClicks(): void {
  let start: Element | null = null;
  const contain = (press: MouseEvent) => {
    const place = (press.target as Element).closest('.el-overlay');
    if (press.detail === 1) start = place;
    if (press.detail < 2 || place === start) return;
    press.preventDefault();
    press.stopPropagation();
  };
  document.addEventListener('click', contain, { capture: true });
}

/** For an entry that a click replaces by others: the second click of a double click would open one of those. */
export const isSecondClick = ({ detail }: MouseEvent) => detail > 1;
