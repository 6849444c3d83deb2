// Where an installed Chromium stands. The script that starts the application asks here as well.
import { accessSync, constants, statSync } from 'node:fs';
import { delimiter, join } from 'node:path';

// Debian's commands are shell scripts around these; the programs themselves start faster and can be ended.
const DEBIAN = '/usr/lib/chromium';
const HEADLESS_ONLY = ['chromium-headless-shell', 'chrome-headless-shell'];
const WITH_WINDOWS = [
  'chromium',
  'chromium-browser',
  'google-chrome',
  'google-chrome-stable',
  'microsoft-edge',
  'microsoft-edge-stable',
];
const ELSEWHERE = [
  '/Applications/Chromium.app/Contents/MacOS/Chromium',
  '/Applications/Google Chrome.app/Contents/MacOS/Google Chrome',
  '/Applications/Microsoft Edge.app/Contents/MacOS/Microsoft Edge',
  ...[process.env.PROGRAMFILES, process.env['PROGRAMFILES(X86)'], process.env.LOCALAPPDATA]
    .filter((folder) => folder !== undefined)
    .flatMap((folder) => [
      join(folder, 'Google/Chrome/Application/chrome.exe'),
      join(folder, 'Microsoft/Edge/Application/msedge.exe'),
    ]),
];

function isProgram(path) {
  try {
    accessSync(path, constants.X_OK);
    return statSync(path).isFile();
  } catch {
    return false;
  }
}

/**
 * The program to use, or undefined when none is installed. Without windows the small headless shell is preferred:
 * it is up in a third of the time and its pages have exactly the size of their window.
 */
export function chromiumPath({ headless = true } = {}) {
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  const names = headless ? [...HEADLESS_ONLY, ...WITH_WINDOWS] : WITH_WINDOWS;
  const folders = [DEBIAN, ...(process.env.PATH ?? '').split(delimiter).filter(Boolean)];
  const candidates = names.flatMap((name) => folders.map((folder) => join(folder, name)));
  return [...candidates, ...ELSEWHERE].find(isProgram);
}

export const isHeadlessShell = (path) => HEADLESS_ONLY.some((name) => path.includes(name));

export const hasDisplay =
  process.platform !== 'linux' || Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
