import type { BrowserWindow } from 'electron';
import { askAi } from '@bridge/window';
import { closeBrowserWindow, openExternalUrl } from './browser/window';
import { tell } from './core/ipc';
import { closeSpiceConsole } from './spice/console';
import { closeSshTerminalWindow } from './ssh/terminal-window';
import { createShellWindow } from './window/shell-window';
import { registerTextContextMenu } from './window/text-menu';

let mainWindowRef: BrowserWindow | null = null;

export const getMainWindow = () => mainWindowRef;

export function createWindow(): void {
  const window = createShellWindow({
    width: 1600,
    height: 900,
    minWidth: 800,
    minHeight: 700,
    isMain: true,
    onLink: openExternalUrl,
  });
  mainWindowRef = window;
  window.on('closed', () => {
    mainWindowRef = null;
    closeBrowserWindow();
    closeSshTerminalWindow();
    closeSpiceConsole();
  });
  registerTextContextMenu(window.webContents, {
    onAskAi: (text) => tell(window.webContents, askAi.onAskAi, text),
  });
}
