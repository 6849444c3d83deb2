import { until, useMousePressed } from '@vueuse/core';

/**
 * Returns a wait for the mouse's button to be up, for a field that changes the page when it is left: at once, that could
 * move the pressed button away from the pointer, which would then click nothing.
 */
export function useMouseRelease(): () => Promise<unknown> {
  const { pressed } = useMousePressed({ drag: false });
  return () => until(pressed).toBe(false, { flush: 'sync' });
}
