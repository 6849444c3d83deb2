import type { Page } from 'playwright-core';

/** Types into the page's search box; for each key, the milliseconds until its frame is drawn. */
export const typingTime = (page: Page, text: string) =>
  page.evaluate(async (text) => {
    const input = document.querySelector<HTMLInputElement>('main input[placeholder^=搜索]')!;
    const times: number[] = [];
    for (let length = 1; length <= text.length; length++) {
      await new Promise((resolve) => requestAnimationFrame(resolve));
      const began = performance.now();
      input.value = text.slice(0, length);
      input.dispatchEvent(new Event('input', { bubbles: true }));
      await new Promise((resolve) => requestAnimationFrame(() => setTimeout(resolve)));
      times.push(performance.now() - began);
    }
    return times;
  }, text);
