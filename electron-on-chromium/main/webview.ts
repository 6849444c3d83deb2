// <webview>: a page of its own. The window's page draws its frames into the element and hands on keys and pointer.
import type { Protocol } from 'devtools-protocol';
import { openViewPage, type Page } from '../chromium/pages';
import { isHeadless } from '../commandLine';
import type { KeyInput, ViewInput, ViewOptions, ViewSize } from '../messages';
import { app } from './app';
import { dialog } from './dialog';
import { isKeyKept } from './inputEvents';
import { internalIpc } from './ipcMain';
import { readScript, WATCHERS_WORLD } from './pageScripts';
import { isPrevented } from './preventable';
import { session } from './session';
import { WebContents, webContents } from './webContents';

/**
 * The keys are the events that a host hears of. Each function names the arguments that follow the
 * event object: 'Home' and true from page-title-updated become { title: 'Home', explicitSet: true
 * }.
 */
const TOLD_EVENTS = {
  'dom-ready': () => ({}),
  'did-start-loading': () => ({}),
  'did-stop-loading': () => ({}),
  'did-finish-load': () => ({}),
  'did-navigate': (url: string) => ({ url }),
  'did-navigate-in-page': (url: string, isMainFrame: boolean) => ({ url, isMainFrame }),
  'did-fail-load': (
    errorCode: number,
    errorDescription: string,
    validatedURL: string,
    isMainFrame: boolean,
  ) => ({
    errorCode,
    errorDescription,
    validatedURL,
    isMainFrame,
  }),
  'page-title-updated': (title: string, explicitSet: boolean) => ({ title, explicitSet }),
  'page-favicon-updated': (favicons: string[]) => ({ favicons }),
};

/**
 * Ids arrive from a window's page, so a view that belongs to another window is treated like one
 * that does not exist.
 */
const viewOf = (host: WebContents, id: number) => {
  const view = webContents.fromId(id);
  return view?.hostWebContents === host ? view : undefined;
};

async function resize({ devtools }: Page, { width, height, scale }: ViewSize) {
  // A hidden view has no size. It goes on running, but nothing of it has to be drawn.
  if (!width || !height) return devtools.send('Page.stopScreencast');
  // The size is set before the screencast starts, so that frames are drawn to the new measure.
  const metrics = { width, height, deviceScaleFactor: scale, mobile: false };
  await devtools.send('Emulation.setDeviceMetricsOverride', metrics);
  await devtools.send('Page.startScreencast', { format: 'jpeg', quality: 85 });
}

/**
 * Each message carries the view's current state as well, so the host's page gets address, title
 * and history flags without having to ask.
 */
function tellHost(host: WebContents, view: WebContents) {
  for (const [name, detailsOf] of Object.entries(TOLD_EVENTS)) {
    view.on(name, (_event, ...args) => {
      const details = (detailsOf as (...values: unknown[]) => object)(...args);
      host.sendInternal('view:event', view.id, name, details, view.state);
    });
  }
  view.once('destroyed', () => host.sendInternal('view:event', view.id, 'destroyed', {}, view.state));
  view.signals.on('cursor', (cursor) => host.sendInternal('view:cursor', view.id, cursor));
  // With visible windows, web views live in a browser of their own, whose clipboard nobody else sees.
  if (!isHeadless) view.signals.on('copied', (text) => host.sendInternal('clipboard:write', text));
  // The focus inside a view counts as focus of the window around it.
  view.signals.on('focus', () => host.signals.emit('focus'));
}

/** A web view has no dialogs of its own. */
async function chooseFiles(
  devtools: Page['devtools'],
  { mode, backendNodeId }: Protocol.Page.FileChooserOpenedEvent,
) {
  // Without an element there is nothing to put the chosen files into.
  if (!backendNodeId) return;
  const { node } = await devtools.send('DOM.describeNode', { backendNodeId });
  // Attributes come as one flat list of names and values in turn, so the name is found even when
  // it has no value.
  const kind = node.attributes?.includes('webkitdirectory') ? 'openDirectory' : 'openFile';
  const { filePaths } = await dialog.showOpenDialog({
    properties: mode === 'selectMultiple' ? [kind, 'multiSelections'] : [kind],
  });
  // A cancelled dialog gives an empty list and leaves the input's earlier choice alone.
  if (filePaths.length) await devtools.send('DOM.setFileInputFiles', { files: filePaths, backendNodeId });
}

async function createView(host: WebContents, { src, partition, allowsPopups, ...size }: ViewOptions) {
  // The first empty object adds nothing to the event. The second stands where Electron passes the
  // web preferences, so that listeners find the address and partition as their third argument.
  if (isPrevented(host, 'will-attach-webview', {}, {}, { src, partition }))
    throw new Error('The web view is refused.');
  const owner = session.fromPartition(partition);
  // Zero counts as missing: a view of 0 by 300 starts as 800 by 300.
  const shown = { width: size.width || 800, height: size.height || 600 };
  const page = owner.context().then(({ browserContextId }) => openViewPage(shown, browserContextId));
  // The function passed here runs before the page is let go, so its watcher script is there for
  // the first document. It may refer to the view because it runs only after the constructor has
  // returned.
  const view = new WebContents(owner, host, page, async ({ devtools }) => {
    devtools.on('Page.screencastFrame', ({ data, sessionId }) => {
      // The session id travels with the picture and comes back in view:drawn, which acknowledges
      // the frame.
      host.sendInternal('view:frame', view.id, Buffer.from(data, 'base64'), sessionId);
    });
    devtools.on('Page.fileChooserOpened', (chooser) => {
      chooseFiles(devtools, chooser).catch((error: Error) => console.error(error.message));
    });
    const watcher = { source: readScript('viewWatcher'), worldName: WATCHERS_WORLD };
    await Promise.all([
      devtools.send('Page.addScriptToEvaluateOnNewDocument', watcher),
      devtools.send('Page.setInterceptFileChooserDialog', { enabled: true }),
      devtools.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
    ]);
  });
  // These steps follow the constructor without a pause, before anything from the page can arrive.
  // The application can thus add its listeners before the first document loads.
  view.allowsPopups = allowsPopups;
  app.emit('web-contents-created', {}, view);
  tellHost(host, view);
  // Kept in a variable because off needs the same function that once was given.
  const close = () => view.close();
  host.once('destroyed', close);
  host.signals.once('new-document', close); // the element has gone with its document
  // A view that goes first takes its listeners off the host, which would otherwise gather two for
  // each closed view.
  view.once('destroyed', () => {
    host.off('destroyed', close);
    host.signals.off('new-document', close);
  });

  // If the page could not be made, this rejects, and with it the request for the view.
  await view.whenReady();
  host.emit('did-attach-webview', {}, view);
  return view.id;
}

function inputOf({
  type,
  key,
  code,
  modifiers = 0,
  autoRepeat,
}: Protocol.Input.DispatchKeyEventRequest): KeyInput {
  // Modifiers are a sum of bits: 10 is 2 + 8, so control and shift are held. Whatever is not
  // keyUp, rawKeyDown included, counts as keyDown.
  return {
    type: type === 'keyUp' ? 'keyUp' : 'keyDown',
    key: key ?? '',
    code: code ?? '',
    isAutoRepeat: autoRepeat ?? false,
    isComposing: false,
    alt: (modifiers & 1) !== 0,
    control: (modifiers & 2) !== 0,
    meta: (modifiers & 4) !== 0,
    shift: (modifiers & 8) !== 0,
  };
}

const sender = (event: Electron.IpcMainEvent | Electron.IpcMainInvokeEvent) =>
  event.sender as unknown as WebContents;

internalIpc.handle('view:create', (event, options: ViewOptions) => createView(sender(event), options));
internalIpc.on('view:size', (event, id: number, size: ViewSize) => {
  void viewOf(sender(event), id)
    ?.page.then((page) => resize(page, size))
    .catch(() => {}); // the view has closed meanwhile
});
// Chromium holds back further frames while earlier ones are unacknowledged, so a slow host is not
// flooded with pictures.
internalIpc.on('view:drawn', (event, id: number, sessionId: number) => {
  void viewOf(sender(event), id)
    ?.page.then(({ devtools }) => devtools.send('Page.screencastFrameAck', { sessionId }))
    .catch(() => {});
});
internalIpc.on('view:input', (event, id: number, { method, params }: ViewInput) => {
  // The key check comes before the input is sent on: a key that is kept never reaches the view's
  // page. Other input skips the check.
  const view = viewOf(sender(event), id);
  if (
    !view ||
    (method === 'Input.dispatchKeyEvent' &&
      isKeyKept(view, inputOf(params as Protocol.Input.DispatchKeyEventRequest)))
  )
    return;
  void view.page.then(({ devtools }) => devtools.send(method, params as never)).catch(() => {});
});
internalIpc.on('view:close', (event, id: number) => viewOf(sender(event), id)?.close());

/**
 * Loading and running code return promises, so the host's answer waits for them and carries their
 * failure. The others return nothing and swallow theirs.
 */
const ACTIONS: Record<string, (view: WebContents, argument: string) => unknown> = {
  loadURL: (view, url) => view.loadURL(url),
  executeJavaScript: (view, code) => view.executeJavaScript(code),
  goBack: (view) => view.navigationHistory.goBack(),
  goForward: (view) => view.navigationHistory.goForward(),
  reload: (view) => view.reload(),
  stop: (view) => view.stop(),
};
internalIpc.handle('view:act', (event, id: number, action: string, argument: string) => {
  const view = viewOf(sender(event), id);
  // An unknown view gives undefined instead of an error, as the view may have closed while the
  // request was on its way.
  return view && ACTIONS[action]?.(view, argument);
});
