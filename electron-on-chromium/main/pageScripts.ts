import { readFileSync } from 'node:fs';

/** The watchers' scripts share a world of their own in each page. */
export const WATCHERS_WORLD = 'electron-on-chromium';

/** One of this layer's scripts for pages, as it was built. */
export const readScript = (name: 'preload' | 'watcher' | 'keyWatcher' | 'viewWatcher') =>
  readFileSync(new URL(`./${name}.js`, import.meta.url), 'utf8');
