import type { Page } from '../chromium/pages';
import { KEY_QUESTION } from '../messages';
import { protocolOf } from './addresses';
import { isKeyQuestion } from './inputEvents';
import { isPrevented } from './preventable';
import type { WebContents } from './webContents';

const ERROR_CODES: Record<string, number> = {
  ERR_FAILED: -2,
  ERR_ABORTED: -3,
  ERR_FILE_NOT_FOUND: -6,
  ERR_CONNECTION_RESET: -101,
  ERR_CONNECTION_REFUSED: -102,
  ERR_NAME_NOT_RESOLVED: -105,
  ERR_INTERNET_DISCONNECTED: -106,
  ERR_SSL_PROTOCOL_ERROR: -107,
  ERR_ADDRESS_UNREACHABLE: -109,
  ERR_CONNECTION_TIMED_OUT: -118,
  ERR_CERT_COMMON_NAME_INVALID: -200,
  ERR_CERT_DATE_INVALID: -201,
  ERR_CERT_AUTHORITY_INVALID: -202,
  ERR_EMPTY_RESPONSE: -324,
};
const REQUESTED_SCHEMES = new Set(['http:', 'https:', 'file:', 'about:', 'data:', 'blob:', 'javascript:']);
/** From the protocol's word for a failure ("ConnectionRefused") to Chromium's own. */
const errorName = (reason: string) => `ERR${reason.replace(/[A-Z]/g, '_$&').toUpperCase()}`;
const HISTORY_EVENTS = new Set(['did-navigate', 'did-navigate-in-page', 'did-stop-loading']);
const withoutFragment = (url: string) => url.split('#')[0]!;

/** Follows where a page goes, and lets the application stop it before it does. */
export async function createNavigation(contents: WebContents, { devtools, targetId }: Page) {
  /** The address that the application asked for itself; it is not asked whether it agrees. */
  let ownAddress: string | undefined;
  /** Why the last document did not come. */
  let failure = 'ERR_FAILED';
  /** The address of the last `load`. */
  let askedFor: string | undefined;
  /** Other than the empty one that every page begins with. */
  let hasDocument = false;
  let told: Promise<void> = Promise.resolve();

  async function refreshHistory() {
    let history = await devtools.send('Page.getNavigationHistory');
    if (history.currentIndex > 0 && history.entries[0]!.url === 'about:blank') {
      // The empty page that a window begins with is no place to go back to, with a mouse's button either.
      await devtools.send('Page.resetNavigationHistory');
      history = await devtools.send('Page.getNavigationHistory');
    }
    const { currentIndex, entries } = history;
    contents.state.canGoBack = currentIndex > 0;
    contents.state.canGoForward = currentIndex < entries.length - 1;
    return { currentIndex, entries };
  }
  /** Events come in the order in which things happened, though the state of the history has to be asked for. */
  function tell(name: string, ...args: unknown[]) {
    told = told
      .then(async () => {
        if (HISTORY_EVENTS.has(name)) await refreshHistory();
      })
      .catch(() => {}) // the page has gone meanwhile
      .then(() => void contents.emit(name, {}, ...args))
      .catch((fault) => {
        queueMicrotask(() => {
          throw fault; // a listener's: the application's own, and to be seen as such
        });
      });
  }

  function fail(url: string, description: string) {
    tell('did-fail-load', ERROR_CODES[description] ?? -2, description, url, true, 1, 1);
  }

  devtools.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    if (frame.url !== 'about:blank') hasDocument = true;
    if (frame.unreachableUrl) return fail(frame.unreachableUrl, failure);
    contents.state.url = frame.url + (frame.urlFragment ?? '');
    contents.state.title = '';
    tell('did-navigate', contents.state.url, 200, 'OK');
  });
  devtools.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId !== targetId) return;
    contents.state.url = url;
    tell('did-navigate-in-page', url, true, 1, 1);
  });
  devtools.on('Page.frameStartedLoading', ({ frameId }) => {
    if (frameId !== targetId) return;
    contents.state.loading = true;
    tell('did-start-loading');
  });
  devtools.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== targetId) return;
    contents.state.loading = false;
    tell('did-stop-loading');
  });
  // A mail link and its like make no request that could be held; a window of Electron would ask all the same.
  devtools.on('Page.frameStartedNavigating', ({ frameId, url }) => {
    const isForAnotherProgram = !REQUESTED_SCHEMES.has(protocolOf(url));
    if (frameId === targetId && isForAnotherProgram && withoutFragment(url) !== ownAddress) {
      isPrevented(
        contents,
        'will-navigate',
        { url, isMainFrame: true, isSameDocument: false },
        url,
        false,
        true,
      );
    }
  });
  devtools.on('Page.domContentEventFired', () => tell('dom-ready'));
  devtools.on('Page.loadEventFired', () => tell('did-finish-load'));

  // Every document is held until it is known whether it may load.
  devtools.on('Fetch.requestPaused', async (paused) => {
    const { requestId, request, frameId, redirectedRequestId, responseErrorReason } = paused;
    if (isKeyQuestion(request.url)) return;
    if (responseErrorReason || paused.responseStatusCode) {
      if (responseErrorReason && frameId === targetId) failure = errorName(responseErrorReason);
      devtools.send('Fetch.continueRequest', { requestId }).catch(() => {});
      return;
    }
    const url = request.url + (request.urlFragment ?? '');
    const isMainFrame = frameId === targetId;
    const details = { url, isMainFrame, isSameDocument: false, frame: contents.mainFrame };
    const isOwn = isMainFrame && ownAddress === withoutFragment(url);
    const event = redirectedRequestId ? 'will-redirect' : 'will-navigate';
    const refused =
      !isOwn &&
      (isPrevented(contents, 'will-frame-navigate', details) ||
        (isMainFrame && isPrevented(contents, event, details, url, false, true)));
    if (isMainFrame && !refused) {
      const { urls, isPressed } = contents.request;
      contents.request = redirectedRequestId
        ? { urls: [...urls, url], isPressed }
        : { urls: [url], isPressed: !isOwn && contents.isPressed() };
      await contents.session.permissions.settleFor(contents, url);
    }
    const answer = refused
      ? devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : devtools.send('Fetch.continueRequest', { requestId });
    answer.catch(() => {}); // the page went elsewhere meanwhile
  });

  contents.signals.on('certificate-refused', (url, error) => {
    if (url === withoutFragment(contents.request.urls.at(-1) ?? '')) fail(url, error);
  });

  await Promise.all([
    devtools.send('Page.enable'),
    devtools.send('Fetch.enable', {
      patterns: [
        { urlPattern: '*', resourceType: 'Document' },
        { urlPattern: '*', resourceType: 'Document', requestStage: 'Response' },
        { urlPattern: `*/${KEY_QUESTION}?*` },
      ],
    }),
  ]);

  return {
    async load(url: string) {
      askedFor = url;
      ownAddress = withoutFragment(url);
      const loaded = new Promise((resolve) => contents.once('did-stop-loading', resolve));
      const { errorText, loaderId } = await devtools.send('Page.navigate', { url });
      ownAddress = undefined;
      const error = errorText?.replace('net::', '');
      if (error) throw new Error(`${error} (${ERROR_CODES[error] ?? -2}) loading '${url}'`);
      if (loaderId) await loaded; // none: only the fragment has changed
    },
    async move(steps: number) {
      const { currentIndex, entries } = await refreshHistory();
      const entry = entries[currentIndex + steps];
      if (!entry) return;
      ownAddress = withoutFragment(entry.url);
      await devtools.send('Page.navigateToHistoryEntry', { entryId: entry.id });
    },
    async reload(ignoreCache: boolean) {
      // While the first document is under way, or after its certificate was refused, Chromium would reload the empty page.
      const missing = hasDocument ? undefined : askedFor;
      ownAddress = withoutFragment(missing ?? contents.state.url);
      if (missing) await devtools.send('Page.navigate', { url: missing });
      else await devtools.send('Page.reload', { ignoreCache });
    },
  };
}

export type Navigation = Awaited<ReturnType<typeof createNavigation>>;
