/*
 * Builds Electron's BrowserWindow on a page that Chromium opens. The constructor opens the page,
 * gives it a frame that holds bounds and state, and wraps it in a WebContents, whose callback
 * prepares the page with the preload script. Signals from the contents then drive the window's own
 * events. A window counts as alive exactly while it is in the shared set `open`, and `focused` is
 * one of those windows or null. When the last window leaves the set, the application is told and
 * may quit.
 */
import { EventEmitter } from 'node:events';
import { existsSync, readFileSync } from 'node:fs';
import { pathToFileURL } from 'node:url';
import { openWindowPage, type Page } from '../chromium/pages';
import { app, onQuitCloseWindows } from './app';
import { readScript } from './pageScripts';
import { isPrevented } from './preventable';
import { session } from './session';
import { WebContents } from './webContents';
import { createWindowFrame } from './windowFrame';

/**
 * The class implements this cut of Electron's type, so the compiler checks these members against
 * Electron's signatures and lets the rest be absent.
 */
type Covered = Pick<
  Electron.BrowserWindow,
  | 'id'
  | 'close'
  | 'destroy'
  | 'focus'
  | 'getBounds'
  | 'getMinimumSize'
  | 'getSize'
  | 'getTitle'
  | 'hide'
  | 'isDestroyed'
  | 'isFocused'
  | 'isMaximized'
  | 'isMinimized'
  | 'isVisible'
  | 'loadFile'
  | 'loadURL'
  | 'maximize'
  | 'minimize'
  | 'reload'
  | 'restore'
  | 'setBounds'
  | 'setMenu'
  | 'setMenuBarVisibility'
  | 'setMinimumSize'
  | 'setSize'
  | 'setTitle'
  | 'show'
  | 'showInactive'
  | 'unmaximize'
>;

const open = new Set<BrowserWindow>();
let focused: BrowserWindow | null = null;

// A window whose 'close' was prevented stays in the set, so a size above zero makes `app.quit`
// drop the quit. The quit is already marked as running here, which keeps `allWindowsClosed` from
// starting a second one.
onQuitCloseWindows(() => {
  for (const window of open) window.close();
  return open.size === 0;
});

function giveFocus(window: BrowserWindow) {
  // Focus signals may repeat or come after the window has closed. Without this check 'focus' would
  // be emitted twice, or a closed window would become `focused`.
  if (focused === window || window.isDestroyed()) return;
  // While the 'blur' handlers run, `getFocusedWindow` still answers the old window.
  focused?.emit('blur');
  focused = window;
  window.emit('focus');
  app.emit('browser-window-focus', {}, window);
}

function dataAddressOf(icon: Electron.BrowserWindowConstructorOptions['icon']): string {
  if (typeof icon !== 'string') return icon?.toDataURL() ?? '';
  return existsSync(icon) ? `data:image/png;base64,${readFileSync(icon, 'base64')}` : '';
}

export class BrowserWindow extends EventEmitter implements Covered {
  static #lastId = 0;
  static getAllWindows = () => [...open];
  static getFocusedWindow = () => focused;
  static fromId = (id: number) => BrowserWindow.getAllWindows().find((window) => window.id === id) ?? null;
  static fromWebContents = (contents: WebContents) =>
    BrowserWindow.getAllWindows().find((window) => window.webContents === contents) ?? null;

  /**
   * Counts up from 1 for the life of the process, so a closed window's id is not given out again.
   */
  readonly id = ++BrowserWindow.#lastId;
  readonly webContents: WebContents;
  readonly #frame: ReturnType<typeof createWindowFrame>;
  #visible: boolean;

  constructor(options: Electron.BrowserWindowConstructorOptions = {}) {
    super();
    const { x = 0, y = 0, width = 800, height = 600, minWidth = 0, minHeight = 0, show = true } = options;
    this.#visible = show;
    const page = openWindowPage({ width, height });
    this.#frame = createWindowFrame(
      this,
      page,
      { x, y, width, height },
      { width: minWidth, height: minHeight },
    );
    this.webContents = new WebContents(session.defaultSession, null, page, (held) =>
      this.#prepare(held, options),
    );
    // Has to come before the events and `#takeFocus` below: `isDestroyed` asks this set, and
    // `giveFocus` turns away a window that is not in it.
    open.add(this);

    this.webContents.once('dom-ready', () => this.emit('ready-to-show'));
    this.webContents.once('destroyed', () => this.#markClosed());
    this.webContents.signals.on('focus', () => this.#takeFocus());
    this.webContents.signals.on('resize', () => this.#frame.refresh());
    app.emit('web-contents-created', {}, this.webContents);
    app.emit('browser-window-created', {}, this);
    if (show) this.#takeFocus();
  }

  async #prepare({ devtools, browser }: Page, options: Electron.BrowserWindowConstructorOptions) {
    const { webPreferences, icon, x, y } = options;
    const preload = webPreferences?.preload ? readFileSync(webPreferences.preload, 'utf8') : '';
    // Chromium runs this in new documents before their own scripts. The first check leaves out
    // frames within the page, and about: and data: documents. `JSON.stringify` turns the values
    // into valid literals, and the line break after the preload keeps a closing `//` comment in it
    // from swallowing the brace.
    const source = `(() => {
      if (self !== top || location.protocol === 'about:' || location.protocol === 'data:') return;
      const lineToMain = ${JSON.stringify(await this.webContents.openLine())};
      const hasWebviews = ${webPreferences?.webviewTag === true};
      const windowIcon = ${JSON.stringify(browser.headless ? '' : dataAddressOf(icon))};
      const platform = ${JSON.stringify(process.platform)};
      const runPreload = (require, module, exports, process) => {${preload}\n};
      ${readScript('preload')}
    })()`;
    // The size was given when the page was opened, so only the position is left to set.
    if (!browser.headless) this.#frame.setBounds({ x, y });
    // The steps don't depend on each other and run together. With a screen the last entry is
    // `false`, which `Promise.all` takes as already done.
    await Promise.all([
      devtools.send('Page.addScriptToEvaluateOnNewDocument', { source }),
      this.webContents.session.context(),
      // Without a screen no window has the focus; each page then behaves as if it had it.
      browser.headless && devtools.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    ]);
  }

  #takeFocus = () => giveFocus(this);

  #markClosed() {
    // `delete` answers false for a window that has already left, so 'closed' is emitted once. Its
    // handlers find the window destroyed and no longer focused.
    if (!open.delete(this)) return;
    if (focused === this) focused = null;
    this.emit('closed');
    // The application quits by itself only if nobody listens to 'window-all-closed'.
    if (open.size === 0) app.allWindowsClosed();
  }

  async loadFile(path: string, { hash, search, query }: Electron.LoadFileOptions = {}) {
    const url = pathToFileURL(path);
    // `search` wins over `query`; a query of { a: '1' } becomes "?a=1", and with neither the
    // address gets no search part.
    url.search = search ?? String(new URLSearchParams(query as Record<string, string>));
    url.hash = hash ?? '';
    await this.webContents.loadURL(url.href);
  }
  loadURL = (url: string) => this.webContents.loadURL(url);
  reload = () => this.webContents.reload();

  show() {
    this.showInactive();
    this.focus();
  }
  showInactive() {
    // Emits only on a change, so showing a visible window again stays silent.
    if (this.#visible) return;
    this.#visible = true;
    this.emit('show');
  }
  hide() {
    if (!this.#visible) return;
    this.#visible = false;
    this.emit('hide');
  }
  focus() {
    this.webContents.focus();
    this.#takeFocus();
  }

  minimize = () => this.#frame.setState('minimized');
  maximize = () => this.#frame.setState('maximized');
  unmaximize = () => this.#frame.setState('normal');
  restore = () => this.#frame.restore();

  /** Asks the application first, which may keep the window open. */
  close() {
    // `destroy` can also be called directly, and then the 'close' handlers are not asked.
    if (!this.isDestroyed() && !isPrevented(this, 'close')) this.destroy();
  }
  destroy() {
    this.webContents.close();
    this.webContents.markDestroyed();
  }

  isDestroyed = () => !open.has(this);
  isFocused = () => focused === this;
  /**
   * Minimizing leaves the flag as it is, so a shown window counts as visible again once it is
   * restored.
   */
  isVisible = () => this.#visible && !this.isDestroyed() && !this.isMinimized();
  isMinimized = () => this.#frame.state === 'minimized';
  isMaximized = () => this.#frame.state === 'maximized';

  getBounds = () => this.#frame.bounds;
  setBounds = (bounds: Partial<Electron.Rectangle>) => this.#frame.setBounds(bounds);
  getSize = () => [this.#frame.bounds.width, this.#frame.bounds.height];
  setSize = (width: number, height: number) => this.#frame.setBounds({ width, height });
  getMinimumSize = () => [this.#frame.minimum.width, this.#frame.minimum.height];
  setMinimumSize(width: number, height: number) {
    this.#frame.minimum = { width, height };
  }

  // Chromium shows the title of the page, and no menu bar.
  getTitle = () => this.webContents.getTitle();
  setTitle() {}
  setMenu() {}
  setMenuBarVisibility() {}
}
