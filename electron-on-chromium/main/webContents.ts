/*
 * Stands between the application and a Chromium page that is driven over devtools. A WebContents
 * is registered under its id at once, while its methods wait for the promise of the page or of its
 * navigation. Reports from a script in the page come in through a binding and go out as Electron
 * events or as internal signals. Messages to a window's page travel over a separate line. When the
 * page goes, markDestroyed takes the object out of the shared maps and closes that line.
 */
import { EventEmitter } from 'node:events';
import { closePage, whenDestroyed, type Page } from '../chromium/pages';
import { isHeadless } from '../commandLine';
import type { FromPage, ToPage, WatcherReport } from '../messages';
import { decideCertificates } from './certificates';
import { dialog } from './dialog';
import { answerKeyQuestions, isKeyKept } from './inputEvents';
import { receiveFromPage } from './ipcMain';
import { createNavigation, type Navigation } from './navigation';
import { emitConsoleMessages, writeConsole } from './pageConsole';
import { openLine, type PageLine } from './pageLine';
import { readScript, WATCHERS_WORLD } from './pageScripts';
import { isPrevented } from './preventable';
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

/** A question that nobody answers would stop the page for ever; one that cannot be shown is answered with no. */
async function answerPageDialog(type: string, message: string) {
  // An alert is accepted and a prompt refused without asking anybody; a confirm goes on to the
  // message box.
  if (type !== 'confirm') return type !== 'prompt';
  const question = { message, buttons: ['确定', '取消'], cancelId: 1 };
  // The response is the index of the button, so 0 is the first one. Cancelling gives 1, and a box
  // that failed gives undefined, so both count as no.
  const answer = await dialog
    .showMessageBox(question)
    .catch((error: Error) => void console.error(error.message));
  return answer?.response === 0;
}

/** What the parts of this layer tell each other about a page; the application does not hear it. */
type Signals = EventEmitter<{
  focus: [];
  resize: [];
  cursor: [cursor: string];
  copied: [text: string];
  'new-document': [];
  'certificate-refused': [url: string, error: string];
}>;

/**
 * Being in this map is what it means not to be destroyed: isDestroyed looks here and nowhere else.
 */
const living = new Map<number, WebContents>();
let lastId = 0;

/**
 * Holds the main frame under the page's target id and attached child frames under their own ids,
 * so a frame anywhere in the page leads to its contents.
 */
const frames = new Map<string, WebContents>();
export const contentsOfFrame = (frameId: string) => frames.get(frameId);

/** The contents of a window or of a web view. They exist at once; their page follows when Chromium has made it. */
export class WebContents extends EventEmitter implements Covered {
  readonly id = ++lastId;
  readonly signals: Signals = new EventEmitter();
  readonly state = { url: '', title: '', loading: false, canGoBack: false, canGoForward: false };
  /** For the last document that was let through: redirect by redirect, and whether the user had pressed something. */
  request = { urls: [] as string[], isPressed: false };
  /**
   * Before the first press the time since it is infinite, so isPressed is false. After a press at
   * 10,000 ms it stays true until just before 15,000 ms.
   */
  #pressedAt = -Infinity;
  readonly page: Promise<Page>;
  readonly #navigation: Promise<Navigation>;
  /** A web view's element has to allow them. */
  allowsPopups = true;
  #line?: PageLine;
  #windowOpenHandler: WindowOpenHandler = () => ({ action: 'deny' });

  constructor(
    readonly session: Session,
    readonly hostWebContents: WebContents | null,
    page: Promise<Page>,
    preparePage: (page: Page) => Promise<unknown>,
  ) {
    super();
    // Zero lifts Node's limit of ten listeners, past which it prints a warning. A window gains
    // listeners with each web view it holds.
    this.setMaxListeners(0);
    this.signals.setMaxListeners(0);
    living.set(this.id, this);
    this.page = page;
    // The preparations run side by side, but all must have finished before the page is let go.
    // Everything that awaits this promise, such as loadURL, therefore finds scripts and listeners
    // in place.
    this.#navigation = page.then(async (held) => {
      const [navigation] = await Promise.all([
        createNavigation(this, held),
        this.#watch(held),
        preparePage(held),
      ]);
      // The page is held back until this command. Sent earlier, it would let a document run before
      // the watcher script is registered.
      await held.devtools.send('Runtime.runIfWaitingForDebugger');
      return navigation;
    });
    // Keys of a web view pass through its host's page and are checked there on arrival, so only
    // windows need this.
    if (!hostWebContents) this.on('newListener', this.#watchKeys);
    // A page that closed while it was being made is no error worth printing. In either case the
    // object ends as destroyed, and those awaiting the promise still see it reject.
    this.#navigation.catch((error) => {
      if (!this.isDestroyed()) console.error('A page could not be made:', error);
      this.markDestroyed();
    });
  }

  /**
   * Attaches the listeners before the first command goes out, so that no event which a command
   * sets off is missed.
   */
  async #watch(page: Page) {
    const { devtools } = page;
    whenDestroyed(page, () => this.markDestroyed());
    devtools.on('Runtime.bindingCalled', ({ payload }) => this.#hear(JSON.parse(payload)));
    devtools.on('Page.windowOpen', ({ url, windowName, windowFeatures }) => {
      if (!this.allowsPopups) return;
      const referrer = { url: this.getURL(), policy: 'default' } as const;
      // Chromium gives a list and Electron expects one string: width=300 and height=200 become
      // "width=300,height=200".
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
    devtools.on('Page.javascriptDialogOpening', async ({ type, message }) => {
      // As in Electron, preventing this event overrules the page's wish to stay: the dialog is
      // accepted and the page is left. With no listener the answer is no and the page stays.
      const accept =
        type === 'beforeunload'
          ? isPrevented(this, 'will-prevent-unload')
          : await answerPageDialog(type, message);
      await devtools.send('Page.handleJavaScriptDialog', { accept }).catch(() => {}); // a test has answered it
    });
    frames.set(page.targetId, this);
    devtools.on('Page.frameAttached', ({ frameId }) => frames.set(frameId, this));
    devtools.on('Page.frameDetached', ({ frameId }) => frames.delete(frameId));
    emitConsoleMessages(this, devtools);
    if (process.env.ELECTRON_ENABLE_LOGGING) await writeConsole(devtools);
    await Promise.all([
      // Else scripts for new documents wait until the page runs one itself. By then its security policy would already
      // forbid the line to the main process.
      devtools.send('Runtime.enable'),
      decideCertificates(this, devtools),
      devtools.send('Runtime.addBinding', { name: 'reportToMain', executionContextName: WATCHERS_WORLD }),
      devtools.send('Page.addScriptToEvaluateOnNewDocument', {
        source: readScript('watcher'),
        worldName: WATCHERS_WORLD,
      }),
    ]);
  }

  /**
   * An arrow function kept in a field, so that off receives the very function that on was given.
   * It removes itself at the first key listener, since the questions need to be set up only once.
   */
  #watchKeys = (event: string | symbol) => {
    if (event !== 'before-input-event') return;
    this.off('newListener', this.#watchKeys);
    void this.page.then(({ devtools }) => answerKeyQuestions(this, devtools)).catch(() => {});
  };

  /**
   * A kind without a branch is sent on as a signal of the same name and without data. A new kind
   * that carries data needs its own branch here.
   */
  #hear(report: WatcherReport) {
    if (report.kind === 'title') {
      this.state.title = report.title;
      this.emit('page-title-updated', { preventDefault() {} }, report.title, true);
    } else if (report.kind === 'favicons') this.emit('page-favicon-updated', {}, report.favicons);
    else if (report.kind === 'context-menu')
      this.emit('context-menu', {}, { ...report.params, frame: this.mainFrame });
    else if (report.kind === 'key') isKeyKept(this, report.input);
    else if (report.kind === 'cursor') this.signals.emit('cursor', report.cursor);
    else if (report.kind === 'copied') this.signals.emit('copied', report.text);
    else if (report.kind === 'press') {
      this.#pressedAt = Date.now();
      this.emit('input-event', {}, { type: report.type });
    } else this.signals.emit(report.kind);
  }

  /** Whether a press in a web view still counts for what its page does. */
  isPressed = () => Date.now() - this.#pressedAt < 5_000;

  /** Opens the line that carries the application's messages; only windows have one. */
  openLine() {
    const receive = (message: FromPage) => void receiveFromPage(this, message);
    // The name means the imported function here, not this method. Until this has run, post drops
    // its messages.
    this.#line = openLine(receive, () => this.signals.emit('new-document'));
    return this.#line.address;
  }

  post(message: ToPage) {
    if (!this.isDestroyed()) this.#line?.post(message);
  }

  send(channel: string, ...args: unknown[]) {
    this.post({ kind: 'event', internal: false, channel, args });
  }

  /**
   * Goes the same way as send, but the flag keeps this layer's channels apart from the
   * application's.
   */
  sendInternal(channel: string, ...args: unknown[]) {
    this.post({ kind: 'event', internal: true, channel, args });
  }

  /**
   * Built anew at each reading, so two results must not be compared by identity.
   */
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

  /** The page is there, and its first document can be loaded. */
  async whenReady() {
    await this.#navigation;
  }

  /** Calls that Electron makes without an answer: a page that has gone meanwhile is no failure. */
  #navigate(action: (navigation: Navigation) => Promise<unknown>) {
    this.#navigation.then(action).catch(() => {});
  }

  async loadURL(url: string) {
    // Set before the page exists, so getURL answers with the new address at once. Unlike reload, a
    // failure reaches the caller.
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
    // Code that is sent during a load would run in a document about to be replaced, so it waits
    // for the load to stop.
    if (this.isLoading()) await new Promise((resolve) => this.once('did-stop-loading', resolve));
    const { devtools } = await this.page;
    // A promise is awaited inside the page, and the result comes back as a plain value rather than
    // as a reference to an object there.
    const options = { awaitPromise: true, returnByValue: true, replMode: false, userGesture };
    const { result, exceptionDetails } = await devtools.send('Runtime.evaluate', {
      expression: code,
      ...options,
    });
    if (!exceptionDetails) return result.value;
    const { exception, text } = exceptionDetails;
    // An error keeps the first line of its description, without the stack: "TypeError: x is not a
    // function". A thrown string has no description, so the string itself becomes the message.
    throw new Error(exception?.description?.split('\n')[0] ?? String(exception?.value ?? text));
  }

  #edit(command: string) {
    // The event names no key, only an editing command, which Chromium carries out on whatever has
    // the focus.
    const key = { type: 'rawKeyDown' as const, commands: [command] };
    void this.page.then(({ devtools }) => devtools.send('Input.dispatchKeyEvent', key)).catch(() => {});
  }
  copy = () => this.#edit('copy');
  cut = () => this.#edit('cut');
  paste() {
    // The view's own browser does not have the user's clipboard when windows are visible, so the
    // host's page is asked by the view's id.
    if (this.hostWebContents && !isHeadless) this.hostWebContents.sendInternal('view:paste', this.id);
    else this.#edit('paste');
  }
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

  /**
   * Only asks the page to close. The object counts as destroyed when the page reports its end.
   */
  close() {
    void this.page.then(closePage, () => {});
  }

  markDestroyed() {
    // May be called more than once, by a failed start and by the page's end. The first call
    // removes the entry; later ones stop here, so destroyed is emitted once. Its listeners already
    // find isDestroyed true.
    if (!living.delete(this.id)) return;
    for (const [frameId, contents] of frames) if (contents === this) frames.delete(frameId);
    this.#line?.close();
    this.emit('destroyed');
  }
}

export const webContents = {
  fromId: (id: number) => living.get(id),
  getAllWebContents: () => [...living.values()],
};
