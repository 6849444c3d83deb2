/*
 * Opens addresses, files and folders by starting the platform's opener as a separate process and
 * judging by how it ends. A promise settles once, so whichever comes first decides: a failed
 * start, an exit or the early answer when headless.
 */
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { dirname, resolve } from 'node:path';
import { isHeadless } from '../commandLine';

const OPENERS: Partial<Record<NodeJS.Platform, string>> = { darwin: 'open', win32: 'explorer' };

/** Hands something to the program that the desktop has for it. Without a display nothing can open, nor fail to. */
function open(target: string): Promise<boolean> {
  return new Promise((opened) => {
    const opener = spawn(OPENERS[process.platform] ?? 'xdg-open', [target], {
      stdio: 'ignore',
      detached: true,
    });
    opener.unref();
    opener.on('error', () => opened(isHeadless));
    opener.on('exit', (code) => opened(isHeadless || code === 0));
    if (isHeadless) opened(true);
  });
}

export const shell = {
  async openExternal(url: string) {
    // Text that is no URL throws here, before any program is started.
    if (!(await open(new URL(url).href))) throw new Error(`Failed to open: ${url}`);
  },
  async openPath(path: string) {
    // A missing path is answered without starting the opener.
    return existsSync(path) && (await open(resolve(path))) ? '' : 'Failed to open path';
  },
  showItemInFolder(path: string) {
    void open(dirname(resolve(path)));
  },
  beep() {},
} satisfies Partial<Electron.Shell>;
