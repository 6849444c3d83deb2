/*
 * Tests the windows that createShellWindow builds, and the permission rules, without real Electron
 * windows. The stub BrowserWindow stores its constructor options in asked and has an event emitter
 * as its page. Tests emit Electron's events on these and look at what was sent, reloaded or
 * logged. Each open overwrites the stored options, so they describe the latest window.
 */
import { EventEmitter } from 'node:events';
import { screen, type BrowserWindowConstructorOptions, type Display, type Session } from 'electron';
import { expect, test, vi } from 'vitest';
import { logger } from '../core/logger';
import { grantOnly, isGrantedToWindows } from './permissions';
import { createShellWindow } from './shell-window';

/**
 * vi.mock is lifted above the imports, where an ordinary constant would not exist yet; vi.hoisted
 * creates this one early enough for the stub.
 */
const asked = vi.hoisted(() => ({ options: {} as BrowserWindowConstructorOptions }));

vi.mock('electron', async () => {
  const { EventEmitter } = await import('node:events');
  class Page extends EventEmitter {
    reload = vi.fn();
    send = vi.fn();
    isDestroyed = () => false;
    setWindowOpenHandler() {}
  }
  class BrowserWindow extends EventEmitter {
    webContents = new Page();
    constructor(options: BrowserWindowConstructorOptions) {
      super();
      asked.options = options;
    }
    loadURL = async () => {};
  }
  return { ...(await import('../../test/electron-stub')), BrowserWindow };
});

const size = { width: 1600, height: 900, minWidth: 800, minHeight: 700 };
const open = () =>
  createShellWindow({ ...size, onLink() {} }) as unknown as EventEmitter & {
    webContents: EventEmitter & Record<'reload' | 'send', ReturnType<typeof vi.fn>>;
  };

test('a window gives its page no more than it needs, and lets its terminals go on while it is hidden', () => {
  const window = open();
  expect(asked.options.webPreferences).toMatchObject({
    sandbox: true,
    contextIsolation: true,
    backgroundThrottling: false,
    spellcheck: false,
  });
  for (const event of ['minimize', 'restore', 'hide', 'show']) window.emit(event);
  // Minimizing counts as hidden and restoring as shown. The first argument, the channel, is
  // skipped.
  expect(window.webContents.send.mock.calls.map(([, shown]) => shown)).toEqual([false, true, false, true]);
});

// Each measure is capped by itself. On 1024 by 560 the least height falls from 700 to 560, while
// the least width of 800 still fits and stays.
test.each([
  [{ width: 2560, height: 1400 }, size],
  [
    { width: 1366, height: 728 },
    { ...size, width: 1366, height: 728 },
  ],
  [
    { width: 1024, height: 560 },
    { width: 1024, height: 560, minWidth: 800, minHeight: 560 },
  ],
])('a window opens within %o', (workAreaSize, expected) => {
  // The screen is read while the window is being created, so the mock must come before open.
  vi.spyOn(screen, 'getPrimaryDisplay').mockReturnValue({ workAreaSize } as Display);
  open();
  expect(asked.options).toMatchObject(expected);
});

test('a crashed page is loaded again, once a minute at most', () => {
  // Fake timers also hold Date.now still, so the second crash comes 0 ms after the first reload
  // and is only logged. After 60,000 ms the difference is no longer below the limit, and the page
  // is loaded again.
  vi.useFakeTimers();
  const error = vi.spyOn(logger, 'error').mockImplementation(() => {});
  const { webContents: page } = open();
  const crash = () => page.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 5 });
  crash();
  crash();
  expect(page.reload).toHaveBeenCalledTimes(1);
  vi.advanceTimersByTime(60_000);
  crash();
  expect(page.reload).toHaveBeenCalledTimes(2);
  expect(error).toHaveBeenCalledWith('页面崩溃', 'crashed (5)');
  vi.useRealTimers();
});

test.each([
  ['pointerLock', true, true],
  ['clipboard-sanitized-write', true, true],
  ['clipboard-read', true, false],
  ['clipboard-read', false, true],
  ['openExternal', false, false],
  ['media', true, false],
])('%s, asked for by the main frame: %s, is granted: %s', (permission, isMainFrame, granted) => {
  // Electron asks in two ways: a request is answered through a callback, a check by its return
  // value. Each row goes through both handlers, which must agree.
  const session = { setPermissionRequestHandler: vi.fn(), setPermissionCheckHandler: vi.fn() };
  grantOnly(session as unknown as Session, isGrantedToWindows);
  const answer = vi.fn();
  session.setPermissionRequestHandler.mock.calls[0]![0](null, permission, answer, { isMainFrame });
  expect(answer).toHaveBeenCalledWith(granted);
  expect(session.setPermissionCheckHandler.mock.calls[0]![0](null, permission, '', { isMainFrame })).toBe(
    granted,
  );
});
