import type { Locator, Page } from 'playwright-core';

/** The button of exactly this name in a window or a part of it. */
export const button = (place: Page | Locator, name: string) =>
  place.getByRole('button', { name, exact: true });

/** Closes a window as its own button does. The answer to the call may be lost with the window. */
export async function closeWindow(page: Page): Promise<void> {
  const closed = page.waitForEvent('close');
  await page.evaluate(() => void api.windowClose()).catch(() => {});
  await closed;
}

async function choose(page: Page, label: string, option: string): Promise<void> {
  const select = page.locator('.el-select', { has: page.getByRole('combobox', { name: label }) });
  await select.locator('.el-select__wrapper:not(.is-disabled)').click();
  await page.getByRole('option', { name: option }).click();
}

/** How tests find what is in a window. */
export const controlsOf = (page: Page) => ({
  button: (name: string) => button(page, name),
  dialog: (name: string) => page.getByRole('dialog', { name }),
  /** Waits until exactly this text is on the screen. */
  shows: (text: string) => page.getByText(text, { exact: true }).first().waitFor(),
  /** Picks an option of the select that has this label. */
  choose: (label: string, option: string) => choose(page, label, option),
  /** Picks the node that the page works on. */
  pickNode: (name: string) => choose(page, '请选择节点', name),
  /** The second click comes when `effect`, which the first one has, could be clicked. */
  async doubleClick(target: Locator, effect: Locator): Promise<void> {
    await target.click({ trial: true });
    const { x, y } = (await target.boundingBox())!;
    await page.mouse.click(x + 5, y + 5);
    await effect.click({ trial: true });
    await page.mouse.move(x + 5, y + 5);
    await page.mouse.down({ clickCount: 2 });
    await page.mouse.up({ clickCount: 2 });
  },
  /** Drops local files and folders onto the drop zone. */
  async drop(...files: string[]): Promise<void> {
    const zone = page.getByRole('button', { name: /拖拽.*到此处/ });
    // Waits for the drawer to stand still.
    await zone.hover();
    const { x, y } = (await zone.boundingBox())!;
    const devtools = await page.context().newCDPSession(page);
    const data = { items: [], files, dragOperationsMask: 1 };
    for (const type of ['dragEnter', 'dragOver', 'drop'] as const)
      await devtools.send('Input.dispatchDragEvent', { type, x: x + 20, y: y + 20, data });
  },
  /** Opens a page anew, also where it is already open. The former one has faded out: pages may look alike. */
  async visit(path: string): Promise<void> {
    const goTo = async (address: string) => {
      // One that is just leaving is followed by another before the wanted one.
      const former = await page.locator('main > :not(.fade-leave-active)').first().elementHandle();
      await page.evaluate((hash) => void (location.hash = hash), address);
      await former!.waitForElementState('hidden');
      // The handle would keep that page in memory.
      await former!.dispose();
    };
    if (new URL(page.url()).hash === `#${path}`) await goTo('/about');
    await goTo(path);
  },
  async closeMonitor({ whenDone = false } = {}): Promise<void> {
    const monitor = page.getByRole('dialog', { name: '任务进度' });
    if (whenDone) await monitor.getByText('已完成', { exact: true }).waitFor();
    await monitor.getByRole('button', { name: /^(关闭|后台运行)$/ }).click();
    await monitor.waitFor({ state: 'hidden' });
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
