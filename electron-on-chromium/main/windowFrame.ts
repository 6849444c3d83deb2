import type { EventEmitter } from 'node:events';
import type { Page } from '../chromium/pages';

type State = 'normal' | 'minimized' | 'maximized';

/** The size and state of a window on the screen. */
export function createWindowFrame(
  window: EventEmitter,
  page: Promise<Page>,
  bounds: Electron.Rectangle,
  minimum: Electron.Size,
) {
  let state: State = 'normal';
  let beforeMinimizing: State = 'normal';
  /** Changes reach Chromium one after the other, in the order in which they were asked for. */
  let changes: Promise<unknown> = page;

  function change(make: (page: Page, windowId: number) => Promise<unknown>) {
    changes = changes
      .then(async () => {
        const held = await page;
        const { windowId } = await held.browser.devtools.send('Browser.getWindowForTarget', held);
        await make(held, windowId);
      })
      .catch(() => {}); // the window has closed meanwhile
  }

  function enter(next: State) {
    const before = state;
    if (before === next) return;
    state = next;
    if (next === 'minimized') beforeMinimizing = before;
    if (next === 'minimized') window.emit('minimize');
    if (next === 'maximized') window.emit('maximize');
    if (before === 'minimized') window.emit('restore');
    if (before === 'maximized' && next === 'normal') window.emit('unmaximize');
  }

  const frame = {
    get state() {
      return state;
    },
    get bounds() {
      return { ...bounds };
    },
    setState(next: State) {
      change(async ({ browser }, windowId) => {
        if (state === next) return;
        const set = (windowState: State) =>
          browser.devtools.send('Browser.setWindowBounds', { windowId, bounds: { windowState } });
        if (state !== 'normal' && next !== 'normal') await set('normal');
        await set(next);
        enter(next);
      });
    },
    restore() {
      if (state === 'minimized') frame.setState(beforeMinimizing);
      else frame.setState('normal');
    },
    /** Without a place the window stays where the window manager has put it. */
    setBounds({ x, y, width = bounds.width, height = bounds.height }: Partial<Electron.Rectangle>) {
      const size = { width: Math.max(width, minimum.width), height: Math.max(height, minimum.height) };
      bounds = { x: x ?? bounds.x, y: y ?? bounds.y, ...size };
      change(({ browser }, windowId) =>
        browser.devtools.send('Browser.setWindowBounds', { windowId, bounds: { left: x, top: y, ...size } }),
      );
    },
    get minimum() {
      return { ...minimum };
    },
    set minimum(size) {
      minimum = size;
    },
    /** The window manager, too, may have changed the window. */
    refresh() {
      change(async ({ browser }, windowId) => {
        const found = (await browser.devtools.send('Browser.getWindowBounds', { windowId })).bounds;
        const { left = 0, top = 0, width = 0, height = 0, windowState = 'normal' } = found;
        if (windowState === 'normal') bounds = { x: left, y: top, width, height };
        enter(windowState === 'fullscreen' ? 'maximized' : windowState);
        window.emit('resize');
        // Chromium knows no smallest size, so a window that was drawn too small springs back.
        const isTooSmall = width < minimum.width || height < minimum.height;
        if (!browser.headless && windowState === 'normal' && isTooSmall) frame.setBounds({});
      });
    },
  };
  return frame;
}
