import type { Page } from 'playwright-core';
import { soon } from './until-shown';

/**
 * Presses a key and answers after how many milliseconds a line of the terminal is what is awaited. The page itself takes
 * the time: a flood of output keeps Playwright busy, too.
 */
export async function timeUntilLine(page: Page, key: string, line: string): Promise<number> {
  const watch = await page.evaluateHandle((line) => {
    const nextDrawing = () =>
      new Promise<void>((resolve) => {
        const drawing = new MutationObserver(() => resolve(drawing.disconnect()));
        drawing.observe(document.querySelector('.xterm-rows')!, { childList: true, subtree: true });
      });
    const isShown = () =>
      [...document.querySelectorAll('.xterm-rows > div')].some((row) => row.textContent!.trim() === line);
    async function timeFromKey() {
      const pressed = await new Promise<number>((resolve) =>
        addEventListener('keydown', ({ key }) => key !== 'Control' && resolve(performance.now()), true),
      );
      while (!isShown()) await nextDrawing();
      return performance.now() - pressed;
    }
    return { time: timeFromKey() };
  }, line);
  await page.keyboard.press(key);
  return soon(watch.evaluate(({ time }) => time));
}
