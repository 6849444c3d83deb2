import { execFileSync } from 'node:child_process';
import { isHeadless } from '../commandLine';

/** Of the headless browser, and of a desktop that does not tell. */
const USUAL = { width: 1920, height: 1080 };

/** What the desktop's own panels leave free. */
function readWorkArea(): Electron.Size {
  if (isHeadless) return USUAL;
  try {
    const answer = execFileSync('xprop', ['-notype', '-root', '_NET_WORKAREA'], {
      encoding: 'utf8',
      stdio: ['ignore', 'pipe', 'ignore'],
      timeout: 1000,
    });
    const [, , width, height] = (answer.match(/\d+/g) ?? []).map(Number);
    return width && height ? { width, height } : USUAL;
  } catch {
    return USUAL;
  }
}

export const screen = { getPrimaryDisplay: () => ({ workAreaSize: readWorkArea() }) };
