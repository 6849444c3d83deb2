import type { BrowserWindow } from 'electron';
import type { SpiceInputMessage, SpiceSessionTarget } from '@bridge/spice';
import { createShellWindow } from '../window/shell-window';

const META_KEYS = ['Meta', 'MetaLeft', 'MetaRight'];

/** What the system calls the window, in its task bar for instance. */
export const titleOf = ({ instanceName }: SpiceSessionTarget) => `图形控制台 - ${instanceName}`;

export const createConsoleWindow = (target: SpiceSessionTarget): BrowserWindow =>
  createShellWindow(
    {
      width: 1100,
      height: 760,
      minWidth: 480,
      minHeight: 320,
      title: titleOf(target),
      onLink() {},
    },
    'spice-console',
  );

/** Hands over the Win and Command keys, whether or not the page has captured the keyboard. */
export function attachMetaKeyForward(window: BrowserWindow, send: (input: SpiceInputMessage) => void): void {
  // The page ignores these keys itself: after a press that is withheld here, Chromium drops the release unseen.
  window.webContents.on('before-input-event', (_event, { type, key, code }) => {
    if (!META_KEYS.includes(key)) return;
    send({ t: 'key', code: code === 'MetaRight' ? 'MetaRight' : 'MetaLeft', down: type === 'keyDown' });
  });
}
