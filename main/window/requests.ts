import { BrowserWindow } from 'electron';
import { handleFrom } from '../core/ipc';

/** The title-bar buttons of every window. */
export function registerWindowIpc(): void {
  handleFrom('window:minimize', (page) => BrowserWindow.fromWebContents(page)?.minimize());
  handleFrom('window:maximize', (page) => {
    const window = BrowserWindow.fromWebContents(page);
    if (window?.isMaximized()) window.unmaximize();
    else window?.maximize();
  });
  handleFrom('window:close', (page) => BrowserWindow.fromWebContents(page)?.close());
  handleFrom('window:is-maximized', (page) => BrowserWindow.fromWebContents(page)?.isMaximized() ?? false);
}
