import { EventEmitter } from 'node:events';
import { expect, test, vi } from 'vitest';
import { listeningPage } from '../../test/request';
import { createShellWindow } from '../window/shell-window';
import { markSpiceRendererReady, openSpiceConsole } from './console';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../window/shell-window');
vi.mock('./session');

test('the window is called after the machine that it shows', async () => {
  const page = Object.assign(new EventEmitter(), listeningPage().page);
  let title: unknown;
  const window = {
    webContents: page,
    on: vi.fn(),
    isDestroyed: () => false,
    isMinimized: () => false,
    focus: vi.fn(),
    setTitle: (text: string) => (title = text),
  };
  vi.mocked(createShellWindow).mockImplementation((options) => {
    title = options.title;
    return window as never;
  });

  await openSpiceConsole({ nodeId: '1', instanceName: 'web' });
  expect(title).toBe('图形控制台 - web');
  await markSpiceRendererReady(page);
  await openSpiceConsole({ nodeId: '1', instanceName: 'mail' });
  expect(title).toBe('图形控制台 - mail');
});
