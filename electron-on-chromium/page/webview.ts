/// <reference lib="dom" />
// <webview> is no valid name for a custom element, so the elements are furnished when they enter the document.
import type { ViewInput, ViewOptions, ViewState } from '../messages';
import { internalIpc } from './ipcRenderer';
import { forwardInput } from './viewInput';

interface View {
  draw(frame: Uint8Array<ArrayBuffer>, sessionId: number): void;
  tell(name: string, details: object, state: ViewState): void;
  load(url: string): void;
  point(cursor: string): void;
  paste(): Promise<void>;
  /** Looks whether it can be seen. */
  look(): void;
  close(): void;
}

/**
 * Filled once the main process has answered with an id and emptied on close, so a message for any
 * other id finds nothing and is dropped by the optional call.
 */
const byId = new Map<number, View>();
/**
 * Holds a view from the moment its element is found, before it has an id, so that no element is
 * furnished twice.
 */
const byElement = new Map<Element, View>();

internalIpc.on('view:frame', (_event, id, frame, sessionId) => byId.get(id)?.draw(frame, sessionId));
internalIpc.on('view:cursor', (_event, id, cursor) => byId.get(id)?.point(cursor));
internalIpc.on('view:paste', (_event, id) => byId.get(id)?.paste());
internalIpc.on('clipboard:write', (_event, text) => navigator.clipboard.writeText(text));
internalIpc.on('view:event', (_event, id, name, details, state) => byId.get(id)?.tell(name, details, state));

/**
 * The canvas shows the pictures; the invisible text field goes with it to `forwardInput`. An
 * inline element ignores a width or height from CSS and reports a `clientWidth` of 0, hence the
 * change to inline-flex.
 */
function createSurface(element: HTMLElement) {
  const canvas = document.createElement('canvas');
  const field = document.createElement('textarea');
  canvas.style.cssText = 'display:block;width:100%;height:100%';
  field.style.cssText =
    'position:absolute;width:1px;height:1px;opacity:0;border:0;padding:0;pointer-events:none';
  field.ariaHidden = 'true';
  if (getComputedStyle(element).display === 'inline') element.style.display = 'inline-flex';
  element.append(canvas, field);
  return { canvas, field };
}

/**
 * With this option `visibility: hidden` counts as well, not only `display: none`.
 */
const isVisible = (element: HTMLElement) => element.checkVisibility({ visibilityProperty: true });

/** What cannot be seen has no size. */
const sizeOf = (element: HTMLElement) => ({
  width: isVisible(element) ? element.clientWidth : 0,
  height: element.clientHeight,
  scale: devicePixelRatio,
});

function createView(element: HTMLElement): View {
  const { canvas, field } = createSurface(element);
  let state: ViewState = { url: '', title: '', loading: false, canGoBack: false, canGoForward: false };
  let id: number | undefined;
  let closed = false;
  let visible = isVisible(element);
  // The tail of a chain of paintings. Decoding is asynchronous, so without the chain a small later
  // frame could overtake an earlier one.
  let drawing = Promise.resolve();

  const act = (action: string, argument?: string) => internalIpc.invoke('view:act', id, action, argument);
  const send = (input: ViewInput) => internalIpc.send('view:input', id, input);
  const tellSize = () => internalIpc.send('view:size', id, sizeOf(element));
  const resizes = new ResizeObserver(tellSize);

  async function paint(frame: Uint8Array<ArrayBuffer>, sessionId: number) {
    const picture = await createImageBitmap(new Blob([frame], { type: 'image/jpeg' }));
    const { width, height } = picture;
    // Setting the width or height of a canvas empties it, even to the same value, so this is done
    // only when the size differs.
    if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height });
    canvas.getContext('2d')!.drawImage(picture, 0, 0);
    picture.close();
    internalIpc.send('view:drawn', id, sessionId); // only now comes the next
  }

  const view: View = {
    draw(frame, sessionId) {
      drawing = drawing.then(() => paint(frame, sessionId));
    },
    tell(name, details, newState) {
      // Stands before the dispatch, so that a listener which asks `getURL()` or `canGoBack()` gets
      // the state belonging to the event.
      state = newState;
      element.dispatchEvent(Object.assign(new Event(name), details));
    },
    point(cursor) {
      canvas.style.cursor = cursor;
    },
    async paste() {
      send({ method: 'Input.insertText', params: { text: await navigator.clipboard.readText() } });
    },
    load(url) {
      // Before the view stands its address is not read yet; a failure is told by did-fail-load.
      if (id !== undefined && url) act('loadURL', url).catch(() => {});
    },
    // Needed beside the `ResizeObserver`, which stays silent when only the visibility changes: an
    // element 800 pixels wide keeps its box under `visibility: hidden`, but from here a width of 0
    // is sent, and 800 again when it reappears.
    look() {
      if (id === undefined || visible === isVisible(element)) return;
      visible = !visible;
      tellSize();
    },
    close() {
      // For an element that leaves while `open` still waits for its id: nothing can be told to the
      // main process yet, so `open` sees this mark and sends `view:close` itself.
      closed = true;
      resizes.disconnect();
      canvas.remove();
      field.remove();
      if (id === undefined) return;
      byId.delete(id);
      internalIpc.send('view:close', id);
    },
  };

  async function open() {
    const addressOf = () => element.getAttribute('src') ?? '';
    const partition = element.getAttribute('partition') ?? '';
    const options = {
      src: addressOf(),
      partition,
      allowsPopups: element.hasAttribute('allowpopups'),
      ...sizeOf(element),
    };
    id = (await internalIpc.invoke('view:create', options satisfies ViewOptions)) as number;
    if (closed) return internalIpc.send('view:close', id);
    // The id is registered before `did-attach` is told, so a listener can already use
    // `getWebContentsId()` and the other methods.
    byId.set(id, view);
    forwardInput(canvas, field, send);
    resizes.observe(element);
    element.dispatchEvent(new Event('did-attach'));
    // Until the id was there `load` did nothing, so the attribute is read afresh: a `src` set
    // during the wait is the one loaded.
    view.load(addressOf());
  }

  // The getters answer at once from the last state told, without asking the main process.
  // `loadURL` and `executeJavaScript` hand on the promise of the answer, the others give nothing
  // back.
  Object.assign(element, {
    getWebContentsId: () => id,
    getURL: () => state.url,
    getTitle: () => state.title,
    isLoading: () => state.loading,
    canGoBack: () => state.canGoBack,
    canGoForward: () => state.canGoForward,
    loadURL: (url: string) => act('loadURL', url),
    executeJavaScript: (code: string) => act('executeJavaScript', code),
    goBack: () => void act('goBack'),
    goForward: () => void act('goForward'),
    reload: () => void act('reload'),
    stop: () => void act('stop'),
  });
  open().catch(reportError);
  return view;
}

/**
 * A live collection: it needs to be fetched only once and lists the elements present at each pass.
 */
const webviews = document.getElementsByTagName('webview') as HTMLCollectionOf<HTMLElement>;

/** Also runs when elements only move, which closes a view that stands in its old place no longer. */
function lookForViews() {
  for (const [element, view] of byElement) {
    if (element.isConnected) continue;
    byElement.delete(element);
    view.close();
  }
  for (const element of webviews) {
    if (!byElement.has(element)) byElement.set(element, createView(element));
  }
}

export function furnishWebviews() {
  new MutationObserver((changes) => {
    // Comes before the loop over `src`, so that elements which are new in this batch have their
    // view by then.
    if (changes.some(({ type }) => type === 'childList')) lookForViews();
    for (const { attributeName, target } of changes) {
      if (attributeName === 'src')
        byElement.get(target as Element)?.load((target as Element).getAttribute('src') ?? '');
    }
    // Asks all views, since a class or style changed on any ancestor can hide or show them.
    for (const view of byElement.values()) view.look();
  }).observe(document, {
    subtree: true,
    childList: true,
    attributes: true,
    attributeFilter: ['src', 'class', 'style', 'hidden'],
  });
}
