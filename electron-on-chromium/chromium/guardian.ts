import { spawn } from 'node:child_process';
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { getPath } from '../main/paths';
import { once } from '../once';

/** Holds what must not outlive the application: unfinished downloads and the profile of the web views. */
export const temporaryFolder = () => join(getPath('userData'), 'chromium-temporary');

const browsers = new Set<number>();

// Reads the browsers' process ids until the application ends, however that happens, then ends them and tidies up.
const WATCH = `while read -r id; do browsers="$browsers $id"; done
for id in $browsers; do kill -9 -- "-$id"; done
rm -rf -- "$1"`;

const watcher = once(() => {
  if (process.platform === 'win32') return undefined;
  const shell = spawn('/bin/sh', ['-c', WATCH, 'sh', temporaryFolder()], {
    stdio: ['pipe', 'ignore', 'ignore'],
    detached: true, // a Ctrl+C in the terminal is for the application alone
  });
  shell.on('error', () => {});
  shell.stdin!.on('error', () => {});
  shell.unref();
  return shell;
});

export function guard(browser: number) {
  browsers.add(browser);
  watcher()?.stdin!.write(`${browser}\n`);
}

export const release = (browser: number) => browsers.delete(browser);

function end(browser: number) {
  try {
    process.kill(process.platform === 'win32' ? browser : -browser, 'SIGKILL');
  } catch {
    // It has ended by itself.
  }
}

process.once('exit', () => {
  browsers.forEach(end);
  if (!watcher()) return;
  rmSync(temporaryFolder(), { recursive: true, force: true, maxRetries: 5 });
  watcher()?.kill('SIGKILL');
});
