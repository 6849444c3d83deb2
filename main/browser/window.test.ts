import { EventEmitter } from 'node:events';
import type { WebContents } from 'electron';
import { afterEach, expect, test, vi } from 'vitest';
import {
  closeBrowserWindow,
  getBrowserWindow,
  markBrowserRendererReady,
  openInBrowserWindow,
  openPopup,
} from './window';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../window/shell-window', () => ({ createShellWindow: () => new FakeWindow() }));

class FakeWindow extends EventEmitter {
  minimized = false;
  webContents = { isDestroyed: () => false, on: vi.fn(), send: vi.fn() };
  isDestroyed = () => false;
  isMinimized = () => this.minimized;
  restore = () => (this.minimized = false);
  focus = vi.fn();
  close = () => this.emit('closed');
}
const openWindow = () => getBrowserWindow() as unknown as FakeWindow;
const pageOf = (window: FakeWindow) => window.webContents as unknown as WebContents;
const received = (window: FakeWindow) => window.webContents.send.mock.calls;

afterEach(() => closeBrowserWindow());

test('keeps addresses in order until the window’s own page can listen', () => {
  openInBrowserWindow('https://a.example/', { reloadIfDup: true });
  openInBrowserWindow('https://b.example/', { reloadIfDup: true });
  openInBrowserWindow('https://c.example/');
  const window = openWindow();
  markBrowserRendererReady(pageOf(new FakeWindow()));
  expect(received(window)).toEqual([]);

  markBrowserRendererReady(pageOf(window));
  openInBrowserWindow('https://d.example/');
  expect(received(window)).toEqual([
    // A new window has no tab that could be loaded again.
    ['browser:open-url', 'https://a.example/'],
    ['browser:open-url', { url: 'https://b.example/', reloadIfDup: true }],
    ['browser:open-url', 'https://c.example/'],
    ['browser:open-url', 'https://d.example/'],
  ]);
});

test('forgets what waited for a window that was closed', () => {
  openInBrowserWindow('https://old.example/');
  closeBrowserWindow();
  expect(getBrowserWindow()).toBeNull();
  openInBrowserWindow('https://new.example/');
  markBrowserRendererReady(pageOf(openWindow()));
  expect(received(openWindow())).toEqual([['browser:open-url', 'https://new.example/']]);
});

test('brings a minimised window back, but not for an address that it refuses', () => {
  openInBrowserWindow('https://a.example/');
  const window = openWindow();
  window.minimized = true;
  openInBrowserWindow('mailto:somebody@a.example');
  openInBrowserWindow('no address');
  expect([window.minimized, window.focus.mock.calls.length]).toEqual([true, 0]);
  openInBrowserWindow('https://b.example/');
  expect([window.minimized, window.focus.mock.calls.length]).toEqual([false, 1]);
});

test('a pop-up opens a tab, but no window and not in front of others', () => {
  openPopup('https://late.example/');
  expect(getBrowserWindow()).toBeNull();
  openInBrowserWindow('https://a.example/');
  const window = openWindow();
  markBrowserRendererReady(pageOf(window));
  window.minimized = true;
  openPopup('https://b.example/');
  expect([window.minimized, window.focus.mock.calls.length]).toEqual([true, 0]);
  expect(received(window).at(-1)).toEqual(['browser:open-url', 'https://b.example/']);
});
