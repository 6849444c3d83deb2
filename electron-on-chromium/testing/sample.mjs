// A small application for the tests: it opens one window and runs in the main process what a test sends it.
import { runInThisContext } from 'node:vm';
import * as electron from 'electron';

const { app, BrowserWindow, ipcMain } = electron;
const here = (name) => new URL(name, import.meta.url).pathname;

ipcMain.handle('run', (_event, code, ...args) => runInThisContext(`(${code})`)(electron, ...args));
ipcMain.handle('echo', (_event, value) => value);
ipcMain.handle('fail', () => {
  throw new Error('没有权限');
});

await app.whenReady();
const window = new BrowserWindow({
  width: 1600,
  height: 900,
  frame: false,
  show: false,
  webPreferences: { preload: here('preload.cjs'), webviewTag: true },
});
window.once('ready-to-show', () => window.show());
void window.loadFile(here('sample.html'), { hash: 'first' });
