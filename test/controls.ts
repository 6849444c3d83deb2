import type { Page } from 'playwright-core';

/** How tests find what is in a window. */
export const controlsOf = (page: Page) => ({
  button: (name: string) => page.getByRole('button', { name, exact: true }),
  dialog: (name: string) => page.getByRole('dialog', { name }),
  /** Waits until exactly this text is on the screen. */
  shows: (text: string) => page.getByText(text, { exact: true }).first().waitFor(),
  /** Picks an option of the select that has this label. */
  async choose(label: string, option: string): Promise<void> {
    await page.locator('.el-select', { has: page.getByRole('combobox', { name: label }) }).click();
    await page.getByRole('option', { name: option }).click();
  },
  /** Waits until whatever a peer has already sent has passed the main process and been drawn. */
  settled: () =>
    page.evaluate(async () => {
      // The main process may read the first of these in the same turn as the peer's reply.
      await api.windowIsMaximized();
      await api.windowIsMaximized();
      await new Promise(requestAnimationFrame);
    }),
});
