/*
 * Ties the title-bar messages to the window that holds the sending page, looked up anew for each
 * message. For a page without a window the buttons do nothing and it counts as not maximized. What
 * a page would lose goes to setCloseQuestion.
 */
import { BrowserWindow } from 'electron';
import { titleBar } from '@bridge/window';
import { handleFrom, listen } from '../core/ipc';
import { setCloseQuestion } from './close-question';

/** The title-bar buttons of every window. */
export function registerWindowIpc(): void {
  handleFrom(titleBar.windowMinimize, (page) => BrowserWindow.fromWebContents(page)?.minimize());
  handleFrom(titleBar.windowMaximize, (page) => {
    const window = BrowserWindow.fromWebContents(page);
    if (window?.isMaximized()) window.unmaximize();
    else window?.maximize();
  });
  handleFrom(titleBar.windowClose, (page) => BrowserWindow.fromWebContents(page)?.close());
  handleFrom(
    titleBar.windowIsMaximized,
    (page) => BrowserWindow.fromWebContents(page)?.isMaximized() ?? false,
  );
  listen(titleBar.windowAskOnClose, setCloseQuestion);
}
