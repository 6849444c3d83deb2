// What the main process gets for `import 'electron'`.
import { app } from './main/app';
import { BrowserWindow } from './main/browserWindow';
import { ipcMain } from './main/ipcMain';
import { session } from './main/session';
import { webContents } from './main/webContents';

export { app, BrowserWindow, ipcMain, session, webContents };
export default { app, BrowserWindow, ipcMain, session, webContents };
