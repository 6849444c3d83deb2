/// <reference lib="dom" />
// Runs before the page's own scripts, and gives the application's unchanged preload script its `electron`.
import { contextBridge } from './contextBridge';
import { getPathForFile } from './filePaths';
import { ipcRenderer } from './ipcRenderer';
import './menu';
import './shortcuts';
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
/** A data address, or empty. */
declare const windowIcon: string;

const electron = { contextBridge, ipcRenderer, webUtils: { getPathForFile } };

function require(id: string) {
  if (id === 'electron' || id === 'electron/renderer') return electron;
  throw new Error(`A preload script can only load electron here, not ${id}`);
}

/** Chromium gives a window the icon of its page. */
function showWindowIcon() {
  document.head.append(Object.assign(document.createElement('link'), { rel: 'icon', href: windowIcon }));
}

if (windowIcon) addEventListener('DOMContentLoaded', showWindowIcon);
if (hasWebviews) furnishWebviews();
const module = { exports: {} };
runPreload(require, module, module.exports, {
  platform,
  type: 'renderer',
  contextIsolated: true,
  env: {},
  versions: {},
});
