import type { BrowserWindow, WebContents } from 'electron';
import { browser, type OpenUrlPayload } from '@bridge/window';
import { tell } from '../core/ipc';
import { bringToFront } from '../window/focus';
import { leadsToTheWeb } from '../window/links';
import { createShellWindow } from '../window/shell-window';
import { rememberOpened } from './presses';

/** Whatever the element asks for, a page from outside gets no more than a browser gives it. */
const SAFE_PREFERENCES = {
  sandbox: true,
  contextIsolation: true,
  nodeIntegration: false,
  nodeIntegrationInSubFrames: false,
  webSecurity: true,
  webviewTag: false,
};

let browserWindow: BrowserWindow | null = null;
let browserRendererReady = false;
/** What was asked for before the window's page could listen. */
let pendingUrls: OpenUrlPayload[] = [];

export const getBrowserWindow = () => (browserWindow && !browserWindow.isDestroyed() ? browserWindow : null);

export const closeBrowserWindow = () => getBrowserWindow()?.close();

/** Shows a web page that the operator asked for as a tab of the built-in browser. */
export function openInBrowserWindow(url: string, { reloadIfDup = false } = {}): void {
  if (!leadsToTheWeb(url, '内置浏览器', '忽略非法 URL')) return;
  rememberOpened(url);
  const window = getBrowserWindow();
  if (!window) {
    createBrowserWindow(url);
    return;
  }
  bringToFront(window);
  pushBrowserUrl(url, reloadIfDup);
}

/** Shows a page's pop-up as a tab, and leaves the operator in the window where he is. */
export function openPopup(url: string): void {
  if (leadsToTheWeb(url, '内置浏览器', '忽略非法 URL') && getBrowserWindow()) pushBrowserUrl(url);
}

/** Links that leave the application open as tabs of the built-in browser. */
export function openExternalUrl(url: string): void {
  if (leadsToTheWeb(url, '外链', '忽略无法解析的 URL')) openInBrowserWindow(url);
}

function createBrowserWindow(initialUrl?: string): void {
  const window = createShellWindow(
    {
      width: 1200,
      height: 800,
      minWidth: 600,
      minHeight: 400,
      webviewTag: true,
      onLink: openInBrowserWindow,
    },
    'browser',
  );
  browserWindow = window;
  window.webContents.on('will-attach-webview', (_event, preferences) => {
    delete preferences.preload;
    Object.assign(preferences, SAFE_PREFERENCES);
  });
  window.on('closed', () => {
    browserWindow = null;
    browserRendererReady = false;
    pendingUrls = [];
  });
  if (initialUrl) pushBrowserUrl(initialUrl);
}

function pushBrowserUrl(url: string, reloadIfDup = false): void {
  const payload: OpenUrlPayload = reloadIfDup ? { url, reloadIfDup } : url;
  if (browserRendererReady) tell(getBrowserWindow()?.webContents, browser.browserOnOpenUrl, payload);
  else pendingUrls.push(payload);
}

export function markBrowserRendererReady(sender: WebContents): void {
  if (sender !== getBrowserWindow()?.webContents) return;
  browserRendererReady = true;
  for (const payload of pendingUrls.splice(0)) tell(sender, browser.browserOnOpenUrl, payload);
}
