import type { Page } from 'playwright-core';
import type { App, Windows } from './app';
import { button } from './controls';

export const addSshCredential = (app: App, name: string, config: object, type = 'ssh') =>
  app.page.evaluate((given) => api.credentialCreate(given), { name, type, config: JSON.stringify(config) });

/** How tests work in the SSH terminal's window. All but `tabs` concerns the tab on show. */
function terminalOf(page: Page) {
  const panel = page.getByRole('tabpanel');
  const lines = async () =>
    (await panel.locator('.xterm-rows > div').allTextContents()).map((line) =>
      line.replaceAll('\u00a0', ' ').trimEnd(),
    );

  async function request(credential: string): Promise<void> {
    await panel.locator('.el-select').click();
    const option = page.getByRole('option', { name: credential, exact: true });
    await option.click();
    // The next tab's list has the same options.
    await option.waitFor({ state: 'hidden' });
    await button(panel, '连接').click();
  }
  /** Enters a line as an input method does. */
  async function run(command: string): Promise<void> {
    await page.keyboard.insertText(command);
    await page.keyboard.press('Enter');
  }
  const showsLine = (line: RegExp) =>
    panel.locator('.xterm-rows > div').filter({ hasText: line }).first().waitFor();
  /** Waits for the shell, and gives it the prompt `>` on an empty screen. */
  async function prepareShell(): Promise<void> {
    await panel.locator('.xterm-helper-textarea:focus').waitFor();
    await run("unset HISTFILE; export LC_ALL=C.UTF-8; PS1='> '; clear");
    await showsLine(/^>\s*$/);
  }

  return {
    page,
    panel,
    tabs: page.getByRole('tab'),
    lines,
    showsLine,
    request,
    run,
    prepareShell,
    async connect(credential: string): Promise<void> {
      await request(credential);
      await prepareShell();
    },
  };
}

export type TerminalWindow = ReturnType<typeof terminalOf>;

export async function openTerminalWindow(app: Windows): Promise<TerminalWindow> {
  await app.page.evaluate(() => api.sshTermWindowOpen());
  const page = await app.window(/#\/ssh-terminal-window$/);
  page.setDefaultTimeout(30_000);
  await page.getByRole('tabpanel').waitFor();
  return terminalOf(page);
}
