import type { BrowserWindow } from 'electron';
import { openExternalUrl } from '../browser/window';
import { bringToFront } from '../window/focus';
import { createShellWindow } from '../window/shell-window';
import { registerTextContextMenu } from '../window/text-menu';

let terminalWindow: BrowserWindow | null = null;

export function openSshTerminalWindow(): { success: true } {
  if (terminalWindow) {
    bringToFront(terminalWindow);
    return { success: true };
  }
  const window = createShellWindow(
    { width: 1100, height: 760, minWidth: 640, minHeight: 400, onLink: openExternalUrl, title: 'SSH 终端' },
    'ssh-terminal-window',
  );
  terminalWindow = window;
  window.on('closed', () => (terminalWindow = null));
  registerTextContextMenu(window.webContents);
  return { success: true };
}

export const closeSshTerminalWindow = () => terminalWindow?.close();
