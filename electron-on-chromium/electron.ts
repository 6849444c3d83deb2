// What the main process gets for `import 'electron'`.
import './main/filePaths';
import './main/failures';
import './main/webview';
import { app } from './main/app';
import { BrowserWindow } from './main/browserWindow';
import { dialog } from './main/dialog';
import { ipcMain } from './main/ipcMain';
import { Menu, MenuItem } from './main/menu';
import { nativeImage } from './main/nativeImage';
import { powerMonitor } from './main/powerMonitor';
import { screen } from './main/screen';
import { session } from './main/session';
import { shell } from './main/shell';
import { webContents } from './main/webContents';

/**
 * The three imports without names come first and run for their effects alone, before the modules
 * that provide these members.
 */
const electron = {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  MenuItem,
  nativeImage,
  powerMonitor,
  screen,
  session,
  shell,
  webContents,
};

/**
 * The members are exported by name and also as one default object, so `import { app }` and `import
 * electron` reach the same instances; a new member has to be added to both lists.
 */
export {
  app,
  BrowserWindow,
  dialog,
  ipcMain,
  Menu,
  MenuItem,
  nativeImage,
  powerMonitor,
  screen,
  session,
  shell,
  webContents,
};
export default electron;
