import { webContents } from 'electron';
import { browser } from '@bridge/window';
import { listen } from '../core/ipc';
import { openWithSystemBrowser } from '../window/links';
import { markBrowserRendererReady } from './window';

function act(id: unknown, action: unknown): void {
  const page = typeof id === 'number' ? webContents.fromId(id) : undefined;
  if (!page || page.isDestroyed() || page.getType() !== 'webview') return;
  if (action === 'back') page.navigationHistory.goBack();
  else if (action === 'forward') page.navigationHistory.goForward();
  else if (action === 'reload') page.reload();
}

/** What the page of the built-in browser asks for; its downloads speak for themselves. */
export function registerBrowserIpc(): void {
  listen(browser.browserReady, markBrowserRendererReady);
  listen(browser.browserTabAction, (_page, id, action) => act(id, action));
  listen(browser.browserOpenExternal, (_page, url) => openWithSystemBrowser(url));
}
