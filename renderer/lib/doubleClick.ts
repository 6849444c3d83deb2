/** Buttons that remove an entry. The next one takes its place. */
const REMOVERS = '.el-button--danger, .el-tag__close';

/**
 * Ends a double click in the dialog, or on the page, where it began. Its second click would otherwise answer or close
 * the question that the first one has just opened under the pointer, or remove the entry that has moved there.
 */
export function containDoubleClicks(): void {
  let start: Element | null = null;
  let hasRemoved = false;
  const contain = (press: MouseEvent) => {
    const target = press.target as Element;
    const place = target.closest('.el-overlay');
    if (press.detail === 1) {
      start = place;
      hasRemoved = target.closest(REMOVERS) !== null;
    }
    if (press.detail < 2 || (place === start && !hasRemoved)) return;
    press.preventDefault();
    press.stopPropagation();
  };
  document.addEventListener('click', contain, { capture: true });
}

/** For an entry that a click replaces by others: the second click of a double click would open one of those. */
export const isSecondClick = ({ detail }: MouseEvent) => detail > 1;
