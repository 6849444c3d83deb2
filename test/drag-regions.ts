import type { Page } from 'playwright-core';

/**
 * Whether a press at this point would move the window in Electron: the last box in the document that covers the point
 * and has an `app-region` decides, whether or not a scrolling parent clips it.
 */
export const movesWindow = (page: Page, point: { x: number; y: number }) =>
  page.evaluate(({ x, y }) => {
    const regions = [...document.querySelectorAll('*')].flatMap((element) => {
      const { left, right, top, bottom } = element.getBoundingClientRect();
      const region = getComputedStyle(element).getPropertyValue('app-region');
      return region !== 'none' && left <= x && x < right && top <= y && y < bottom ? [region] : [];
    });
    return regions.at(-1) === 'drag';
  }, point);
