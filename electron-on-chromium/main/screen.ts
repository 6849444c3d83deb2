import { execFileSync } from 'node:child_process';
import { isHeadless } from '../commandLine';

/** Of the headless browser, and of a desktop that does not tell. */
const USUAL = { width: 1920, height: 1080 };

/** The most that desktops add above a window. How much it is shows only once a window stands. */
const TITLE_BAR = 40;

/** What the desktop's own panels and a window's title bar leave free. */
function readWorkArea(): Electron.Size {
  if (isHeadless) return USUAL;
  try {
    const answer = execFileSync('xprop', ['-notype', '-root', '_NET_WORKAREA'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 1000,
    });
    const [, , width, height] = (answer.match(/\d+/g) ?? []).map(Number);
    return width && height ? { width, height: height - TITLE_BAR } : USUAL;
  } catch {
    return USUAL;
  }
}

export const screen = { getPrimaryDisplay: () => ({ workAreaSize: readWorkArea() }) };
