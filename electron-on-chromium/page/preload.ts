/// <reference lib="dom" />
// Runs before the page's own scripts, and gives the application's unchanged preload script its `electron`.
import { getPathForFile } from './filePaths';
import { ipcRenderer } from './ipcRenderer';
import './menu';
import { furnishWebviews } from './webview';

/** The application's preload script, put around this one by the main process. */
declare const runPreload: (
  require: (id: string) => unknown,
  module: object,
  exports: object,
  process: object,
) => void;
declare const platform: string;
declare const hasWebviews: boolean;

function frozen<Value>(value: Value): Value {
  if (value && typeof value === 'object') Object.values(value).forEach(frozen);
  return Object.freeze(value);
}

const contextBridge = {
  exposeInMainWorld(name: string, api: unknown) {
    if (name in window)
      throw new Error(`Cannot bind an API on top of an existing property on the window object`);
    Object.defineProperty(window, name, { value: frozen(api), enumerable: true });
  },
};

const electron = { contextBridge, ipcRenderer, webUtils: { getPathForFile } };

function require(id: string) {
  if (id === 'electron' || id === 'electron/renderer') return electron;
  throw new Error(`A preload script can only load electron here, not ${id}`);
}

if (hasWebviews) furnishWebviews();
const module = { exports: {} };
runPreload(require, module, module.exports, {
  platform,
  type: 'renderer',
  contextIsolated: true,
  env: {},
  versions: {},
});
