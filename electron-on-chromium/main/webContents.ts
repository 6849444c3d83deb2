import { EventEmitter } from 'node:events';
import { readFileSync } from 'node:fs';
import { closePage, whenDestroyed, type Page } from '../chromium/pages';
import type { ToPage, WatcherReport } from '../messages';
import { receiveFromPage } from './ipcMain';
import { createNavigation, type Navigation } from './navigation';
import { writeConsole } from './pageConsole';
import { openLine, type PageLine } from './pageLine';
import type { Session } from './session';

type WindowOpenHandler = Parameters<Electron.WebContents['setWindowOpenHandler']>[0];
type Covered = Pick<
  Electron.WebContents,
  | 'id'
  | 'close'
  | 'copy'
  | 'cut'
  | 'executeJavaScript'
  | 'focus'
  | 'getTitle'
  | 'getType'
  | 'getURL'
  | 'isDestroyed'
  | 'isDevToolsOpened'
  | 'isLoading'
  | 'loadURL'
  | 'openDevTools'
  | 'paste'
  | 'reload'
  | 'reloadIgnoringCache'
  | 'selectAll'
  | 'send'
  | 'setWindowOpenHandler'
  | 'stop'
  | 'toggleDevTools'
>;

const WATCHER = readFileSync(new URL('./watcher.js', import.meta.url), 'utf8');
const WATCHERS_WORLD = 'electron-on-chromium';
const living = new Map<number, WebContents>();
let lastId = 0;

/** The contents of a window or of a web view. They exist at once; their page follows when Chromium has made it. */
export class WebContents extends EventEmitter implements Covered {
  readonly id = ++lastId;
  readonly state = { url: '', title: '', loading: false, canGoBack: false, canGoForward: false };
  readonly page: Promise<Page>;
  readonly #navigation: Promise<Navigation>;
  #line?: PageLine;
  #windowOpenHandler: WindowOpenHandler = () => ({ action: 'deny' });

  constructor(
    readonly session: Session,
    readonly hostWebContents: WebContents | null,
    page: Promise<Page>,
    preparePage: (page: Page) => Promise<unknown>,
  ) {
    super();
    this.setMaxListeners(0);
    living.set(this.id, this);
    this.page = page;
    this.#navigation = page.then(async (held) => {
      const [navigation] = await Promise.all([
        createNavigation(this, held),
        this.#watch(held),
        preparePage(held),
      ]);
      await held.devtools.send('Runtime.runIfWaitingForDebugger');
      return navigation;
    });
    this.#navigation.catch((error) => {
      if (!this.isDestroyed()) console.error('A page could not be made:', error);
    });
  }

  async #watch(page: Page) {
    const { devtools } = page;
    whenDestroyed(page, () => this.markDestroyed());
    devtools.on('Runtime.bindingCalled', ({ payload }) => this.#hear(JSON.parse(payload)));
    devtools.on('Page.windowOpen', ({ url, windowName, windowFeatures }) => {
      const referrer = { url: this.getURL(), policy: 'default' } as const;
      const features = windowFeatures.join();
      this.#windowOpenHandler({
        url,
        frameName: windowName,
        features,
        disposition: 'foreground-tab',
        referrer,
      });
    });
    devtools.on('Inspector.targetCrashed', () =>
      this.emit('render-process-gone', {}, { reason: 'crashed', exitCode: 1 }),
    );
    // A question that nobody answers would stop the page for ever.
    devtools.on('Page.javascriptDialogOpening', ({ type }) => {
      devtools.send('Page.handleJavaScriptDialog', { accept: type !== 'prompt' }).catch(() => {});
    });
    if (process.env.ELECTRON_ENABLE_LOGGING) await writeConsole(devtools);
    await Promise.all([
      devtools.send('Runtime.addBinding', { name: 'reportToMain', executionContextName: WATCHERS_WORLD }),
      devtools.send('Page.addScriptToEvaluateOnNewDocument', { source: WATCHER, worldName: WATCHERS_WORLD }),
    ]);
  }

  #hear(report: WatcherReport) {
    if (report.kind === 'title') {
      this.state.title = report.title;
      this.emit('page-title-updated', { preventDefault() {} }, report.title, true);
    } else if (report.kind === 'favicons') this.emit('page-favicon-updated', {}, report.favicons);
    else if (report.kind === 'context-menu')
      this.emit('context-menu', {}, { ...report.params, frame: this.mainFrame });
    else this.emit(`watcher-${report.kind}`);
  }

  /** Opens the line that carries the application's messages; only windows have one. */
  openLine() {
    this.#line = openLine((message) => void receiveFromPage(this, message));
    return this.#line.address;
  }

  post(message: ToPage) {
    if (!this.isDestroyed()) this.#line?.post(message);
  }

  send(channel: string, ...args: unknown[]) {
    this.post({ kind: 'event', internal: false, channel, args });
  }

  sendInternal(channel: string, ...args: unknown[]) {
    this.post({ kind: 'event', internal: true, channel, args });
  }

  get mainFrame() {
    return {
      url: this.getURL(),
      parent: null,
      processId: this.id,
      routingId: 1,
    } as unknown as Electron.WebFrameMain;
  }

  get navigationHistory() {
    return {
      canGoBack: () => this.state.canGoBack,
      canGoForward: () => this.state.canGoForward,
      goBack: () => this.#navigate((navigation) => navigation.move(-1)),
      goForward: () => this.#navigate((navigation) => navigation.move(1)),
    };
  }

  /** Calls that Electron makes without an answer: a page that has gone meanwhile is no failure. */
  #navigate(action: (navigation: Navigation) => Promise<unknown>) {
    this.#navigation.then(action).catch(() => {});
  }

  async loadURL(url: string) {
    this.state.url = url;
    const navigation = await this.#navigation;
    await navigation.load(url);
  }

  reload() {
    this.#navigate((navigation) => navigation.reload(false));
  }

  reloadIgnoringCache() {
    this.#navigate((navigation) => navigation.reload(true));
  }

  stop() {
    void this.page.then(({ devtools }) => devtools.send('Page.stopLoading')).catch(() => {});
  }

  async executeJavaScript(code: string, userGesture = false) {
    await this.#navigation;
    if (this.isLoading()) await new Promise((resolve) => this.once('did-stop-loading', resolve));
    const { devtools } = await this.page;
    const options = { awaitPromise: true, returnByValue: true, replMode: false, userGesture };
    const { result, exceptionDetails } = await devtools.send('Runtime.evaluate', {
      expression: code,
      ...options,
    });
    if (!exceptionDetails) return result.value;
    const { exception, text } = exceptionDetails;
    throw new Error(exception?.description?.split('\n')[0] ?? String(exception?.value ?? text));
  }

  #edit(command: string) {
    const key = { type: 'rawKeyDown' as const, commands: [command] };
    void this.page.then(({ devtools }) => devtools.send('Input.dispatchKeyEvent', key)).catch(() => {});
  }
  copy = () => this.#edit('copy');
  cut = () => this.#edit('cut');
  paste = () => this.#edit('paste');
  selectAll = () => this.#edit('selectAll');

  focus() {
    void this.page.then(({ devtools }) => devtools.send('Page.bringToFront')).catch(() => {});
  }

  setWindowOpenHandler(handler: WindowOpenHandler) {
    this.#windowOpenHandler = handler;
  }

  getType = () => (this.hostWebContents ? 'webview' : 'window');
  getURL = () => this.state.url;
  getTitle = () => this.state.title;
  isLoading = () => this.state.loading;
  isDestroyed = () => !living.has(this.id);

  // DevTools are reached from outside, with --remote-debugging-port.
  openDevTools() {}
  toggleDevTools() {}
  isDevToolsOpened = () => false;

  close() {
    void this.page.then(closePage, () => {});
  }

  markDestroyed() {
    if (!living.delete(this.id)) return;
    this.#line?.close();
    this.emit('destroyed');
  }
}

export const webContents = {
  fromId: (id: number) => living.get(id),
  getAllWebContents: () => [...living.values()],
};
