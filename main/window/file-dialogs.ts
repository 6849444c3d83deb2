import {
  BrowserWindow,
  dialog,
  type OpenDialogOptions,
  type SaveDialogOptions,
  type WebContents,
} from 'electron';

/** Asks for files or folders in front of the page that wants them. */
export function showOpenDialog(page: WebContents, options: OpenDialogOptions) {
  const window = BrowserWindow.fromWebContents(page);
  return window ? dialog.showOpenDialog(window, options) : dialog.showOpenDialog(options);
}

/** Asks in front of the page where to save its file. */
export function showSaveDialog(page: WebContents, options: SaveDialogOptions) {
  const window = BrowserWindow.fromWebContents(page);
  return window ? dialog.showSaveDialog(window, options) : dialog.showSaveDialog(options);
}
