import { until, useMousePressed } from '@vueuse/core';

/** While another program is in front, a field is blurred but not left: it has the focus again when the window has. */
export const isLeft = ({ target }: FocusEvent) => target !== document.activeElement;

/**
 * Returns the `blur` listener of a field that changes the page when it is left. It waits for the mouse's button to be
 * up: at once, the change could move the pressed button away from the pointer, which would then click nothing.
 */
export function useFieldLeave(change: () => void): (event: FocusEvent) => Promise<void> {
  const { pressed } = useMousePressed({ drag: false });
  return async (event) => {
    if (!isLeft(event)) return;
    await until(pressed).toBe(false, { flush: 'sync' });
    change();
  };
}
