import { fileURLToPath, pathToFileURL } from 'node:url';
import { BrowserWindow } from 'electron';
import { PAGE_ERROR_MARK } from '@bridge/logger';
import { titleBar } from '@bridge/window';
import { tell } from '../core/ipc';
import { logger } from '../core/logger';
import { settingOverrides } from '../core/settings';
import { isSameDocument } from './links';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

export interface ShellWindowOptions {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
  title?: string;
  /** Lets the page embed web views. */
  webviewTag?: boolean;
  /** Takes the links that leave the page. */
  onLink: (url: string) => void;
}

/** Every window loads the same page; the route in its fragment chooses what it is. */
function pageAddress(route: string): string {
  const page = new URL(process.env.ELECTRON_RENDERER_URL ?? pathToFileURL(here('../renderer/index.html')));
  if (Object.keys(settingOverrides).length)
    page.searchParams.set('settings', JSON.stringify(settingOverrides));
  page.hash = route;
  return page.href;
}

function watchMaximize(window: BrowserWindow): void {
  window.on('maximize', () => tell(window.webContents, titleBar.windowOnMaximized, true));
  window.on('unmaximize', () => tell(window.webContents, titleBar.windowOnMaximized, false));
}

/** A frameless window of the application: hidden until its page can be shown, and never left by its page. */
export function createShellWindow(options: ShellWindowOptions, route = ''): BrowserWindow {
  const { webviewTag = false, onLink, ...size } = options;
  const window = new BrowserWindow({
    ...size,
    show: false,
    frame: false,
    autoHideMenuBar: true,
    icon: here('../../resources/icon.png'),
    backgroundColor: '#090a0f',
    webPreferences: {
      preload: here('../preload/preload.cjs'),
      sandbox: false,
      contextIsolation: true,
      webviewTag,
    },
  });
  watchMaximize(window);
  window.once('ready-to-show', () => window.show());
  // The one page of all windows would put its own title there.
  if (options.title) window.on('page-title-updated', (event) => event.preventDefault());

  const page = window.webContents;
  page.setWindowOpenHandler(({ url }) => {
    onLink(url);
    return { action: 'deny' };
  });
  page.on('will-navigate', (event) => {
    if (isSameDocument(event.url, page.getURL())) return;
    event.preventDefault();
    onLink(event.url);
  });
  page.on('console-message', ({ message }) => {
    if (message.startsWith(PAGE_ERROR_MARK)) logger.error('页面出错', message.slice(PAGE_ERROR_MARK.length));
  });
  void window.loadURL(pageAddress(route));
  return window;
}
