import type { BrowserWindow } from 'electron';
import { logger } from '../core/logger';
import { bringToFront } from '../window/focus';
import { createShellWindow } from '../window/shell-window';
import { registerTextContextMenu } from '../window/text-menu';
import { LOG_TITLE } from './terminal-sessions';

let terminalWindow: BrowserWindow | null = null;

export function openSshTerminalWindow(): { success: true } {
  if (terminalWindow) {
    bringToFront(terminalWindow);
    return { success: true };
  }
  const window = createShellWindow(
    { width: 1100, height: 760, minWidth: 640, minHeight: 400, title: 'SSH 终端', onLink() {} },
    'ssh-terminal-window',
  );
  terminalWindow = window;
  window.on('closed', () => (terminalWindow = null));
  registerTextContextMenu(window.webContents);
  logger.info(LOG_TITLE, '独立窗口已打开');
  return { success: true };
}

export const closeSshTerminalWindow = () => terminalWindow?.close();
