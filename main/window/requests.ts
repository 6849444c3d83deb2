import { BrowserWindow } from 'electron';
import { registerBrowserIpc } from '../browser/requests';
import { handle, handleFrom } from '../ipc';
import { openSshTerminalWindow } from './ssh-terminal-window';

/** The title-bar buttons of every window, and the windows that pages open. */
export function registerWindowIpc(): void {
  handleFrom('window:minimize', (page) => BrowserWindow.fromWebContents(page)?.minimize());
  handleFrom('window:maximize', (page) => {
    const window = BrowserWindow.fromWebContents(page);
    if (window?.isMaximized()) window.unmaximize();
    else window?.maximize();
  });
  handleFrom('window:close', (page) => BrowserWindow.fromWebContents(page)?.close());
  handleFrom('window:is-maximized', (page) => BrowserWindow.fromWebContents(page)?.isMaximized() ?? false);
  handle('ssh:term-window:open', openSshTerminalWindow);
  registerBrowserIpc();
}
