import { until, useMousePressed } from '@vueuse/core';

/**
 * Returns the `blur` listener of a field that changes the page when it is left. It waits for the mouse's button to be
 * up: at once, the change could move the pressed button away from the pointer, which would then click nothing.
 */
export function useFieldLeave(change: () => void): (event: FocusEvent) => Promise<void> {
  const { pressed } = useMousePressed({ drag: false });
  return async ({ target }) => {
    // Another program has come to the front; the field has the focus again when the window has.
    if (target === document.activeElement) return;
    await until(pressed).toBe(false, { flush: 'sync' });
    change();
  };
}
