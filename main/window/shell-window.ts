import { fileURLToPath, pathToFileURL } from 'node:url';
import { BrowserWindow, screen, type WebContents } from 'electron';
import { PAGE_ERROR_MARK } from '@bridge/logger';
import { titleBar } from '@bridge/window';
import { tell } from '../core/ipc';
import { logger } from '../core/logger';
import { settingOverrides } from '../core/settings';
import { askBeforeClosing } from './close-question';
import { isSameDocument } from './links';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));

interface WindowSize {
  width: number;
  height: number;
  minWidth: number;
  minHeight: number;
}

export interface ShellWindowOptions extends WindowSize {
  title?: string;
  /** The window that closes all others. */
  isMain?: boolean;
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

function reportState(window: BrowserWindow): void {
  const page = window.webContents;
  window.on('maximize', () => tell(page, titleBar.windowOnMaximized, true));
  window.on('unmaximize', () => tell(page, titleBar.windowOnMaximized, false));
  const reportShown = (shown: boolean) => () => tell(page, titleBar.windowOnShown, shown);
  window.on('show', reportShown(true)).on('restore', reportShown(true));
  window.on('hide', reportShown(false)).on('minimize', reportShown(false));
}

/** A page that lives this long after it was loaded again may be given another chance. */
const PROVEN_AFTER = 60_000;

/** Loads a crashed page again, but not one that keeps crashing. */
function recoverFromCrash(page: WebContents): void {
  let lastRecovery = -Infinity;
  page.on('render-process-gone', (_event, { reason, exitCode }) => {
    if (reason === 'clean-exit') return;
    logger.error('页面崩溃', `${reason} (${exitCode})`);
    if (Date.now() - lastRecovery < PROVEN_AFTER) return;
    lastRecovery = Date.now();
    page.reload();
  });
}

/** No larger than the screen has room for, even where that is less than the least size. */
function fitToScreen({ width, height, minWidth, minHeight }: WindowSize): WindowSize {
  const room = screen.getPrimaryDisplay().workAreaSize;
  return {
    width: Math.min(width, room.width),
    height: Math.min(height, room.height),
    minWidth: Math.min(minWidth, room.width),
    minHeight: Math.min(minHeight, room.height),
  };
}

/** A frameless window of the application: hidden until its page can be shown, and never left by its page. */
export function createShellWindow(options: ShellWindowOptions, route = ''): BrowserWindow {
  const { title, isMain = false, webviewTag = false, onLink } = options;
  const window = new BrowserWindow({
    ...fitToScreen(options),
    title,
    show: false,
    frame: false,
    autoHideMenuBar: true,
    icon: here('../../resources/icon.png'),
    backgroundColor: '#090a0f',
    webPreferences: {
      preload: here('../preload/preload.cjs'),
      sandbox: true,
      contextIsolation: true,
      // A terminal takes its output in by timers, which would otherwise come to rest in a hidden window.
      backgroundThrottling: false,
      // It would underline commands, and fetch dictionaries from elsewhere.
      spellcheck: false,
      webviewTag,
    },
  });
  reportState(window);
  askBeforeClosing(window, isMain);
  window.once('ready-to-show', () => window.show());
  // The one page of all windows would put its own title there.
  if (title) window.on('page-title-updated', (event) => event.preventDefault());

  const page = window.webContents;
  recoverFromCrash(page);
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
