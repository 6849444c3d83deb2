import type { Protocol } from 'devtools-protocol';
import { originOf } from './addresses';
import type { BrowserContext } from './session';
import type { WebContents } from './webContents';

export type PermissionRequestHandler = Parameters<Electron.Session['setPermissionRequestHandler']>[0];
export type PermissionCheckHandler = Parameters<Electron.Session['setPermissionCheckHandler']>[0];
type Name = Parameters<NonNullable<PermissionRequestHandler>>[1];

/** Electron's names, and what Chromium calls the same thing. */
const PERMISSIONS: [Name, Protocol.Browser.PermissionDescriptor][] = [
  ['clipboard-read', { name: 'clipboard-read' }],
  ['clipboard-sanitized-write', { name: 'clipboard-write' }],
  ['geolocation', { name: 'geolocation' }],
  ['idle-detection', { name: 'idle-detection' }],
  ['media', { name: 'camera' }],
  ['media', { name: 'microphone' }],
  ['midi', { name: 'midi' }],
  ['midiSysex', { name: 'midi', sysex: true }],
  ['notifications', { name: 'notifications' }],
];

/**
 * Chromium cannot be made to ask for each request, so the application is asked about every permission before the first
 * document of an origin loads. Like Electron, an application that says nothing grants everything.
 */
export function createPermissions(context: () => Promise<BrowserContext>) {
  const settled = new Map<string, Promise<unknown>>();
  let requestHandler: PermissionRequestHandler = null;
  let checkHandler: PermissionCheckHandler = null;

  async function isGranted(contents: WebContents, origin: string, permission: Name) {
    const asking = contents as unknown as Electron.WebContents;
    const details = { isMainFrame: true, requestingUrl: origin };
    if (checkHandler && !checkHandler(asking, permission as never, origin, details as never)) return false;
    if (!requestHandler) return true;
    return new Promise<boolean>((answer) => requestHandler!(asking, permission, answer, details as never));
  }

  async function settle(contents: WebContents, origin: string) {
    const { browser, browserContextId } = await context();
    const set = async ([name, permission]: (typeof PERMISSIONS)[number]) => {
      const setting = (await isGranted(contents, origin, name)) ? 'granted' : 'denied';
      // Files have no origin to name; only the application's own windows show them.
      const place = origin === 'null' ? {} : { origin };
      await browser.devtools.send('Browser.setPermission', {
        permission,
        setting,
        browserContextId,
        ...place,
      });
    };
    await Promise.allSettled(PERMISSIONS.map(set));
  }

  return {
    setRequestHandler(handler: PermissionRequestHandler) {
      requestHandler = handler;
      settled.clear();
    },
    setCheckHandler(handler: PermissionCheckHandler) {
      checkHandler = handler;
      settled.clear();
    },
    settleFor(contents: WebContents, url: string) {
      const origin = originOf(url);
      if (!settled.has(origin)) settled.set(origin, settle(contents, origin));
      return settled.get(origin);
    },
  };
}
