/// <reference lib="dom" />
// Runs before the page's own scripts, and gives the application's unchanged preload script its `electron`.
import { contextBridge } from './contextBridge';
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
