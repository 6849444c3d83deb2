import type { Page } from 'playwright-core';

const PATIENCE = 30_000;

/** Playwright lets a page's own code wait for ever; a bench that waits in vain must end. */
export function soon<Result>(wait: Promise<Result>): Promise<Result> {
  const tooLate = new Error(`Not within ${PATIENCE / 1000} s`);
  let timer: NodeJS.Timeout;
  const limit = new Promise<never>((_, reject) => (timer = setTimeout(reject, PATIENCE, tooLate)));
  return Promise.race([wait, limit]).finally(() => clearTimeout(timer));
}

/**
 * Milliseconds from what the operator does (`#/path` opens a page, anything else is pressed) until so many elements
 * with the text stand on the screen.
 */
export const timeUntilShown = (page: Page, act: string, selector: string, text = '', count = 1) =>
  soon(
    page.evaluate(
      async ([act, selector, text, count]) => {
        const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
        const began = performance.now();
        if (act.startsWith('#')) location.hash = act;
        else document.querySelector<HTMLElement>(act)!.click();
        const shown = () =>
          [...document.querySelectorAll(selector)].filter(
            (element) => element.textContent!.includes(text) && element.checkVisibility(),
          );
        while (shown().length < count) await nextFrame();
        await nextFrame();
        return performance.now() - began;
      },
      [act, selector, text, count] as const,
    ),
  );
