import type { Page } from '../chromium/pages';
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
const ABORTED = 'ERR_ABORTED';
const withoutFragment = (url: string) => url.split('#')[0]!;

/** Follows where a page goes, and lets the application stop it before it does. */
export async function createNavigation(contents: WebContents, { devtools, targetId }: Page) {
  /** The address that the application asked for itself; it is not asked whether it agrees. */
  let ownAddress: string | undefined;

  async function refreshHistory() {
    const { currentIndex, entries } = await devtools.send('Page.getNavigationHistory');
    // The empty page that a window begins with is no place to go back to.
    const first = entries[0]?.url === 'about:blank' ? 1 : 0;
    contents.state.canGoBack = currentIndex > first;
    contents.state.canGoForward = currentIndex < entries.length - 1;
    return { currentIndex, entries, first };
  }
  const afterHistory = (tell: () => void) => refreshHistory().then(tell, () => {}); // the page has gone meanwhile

  function fail(url: string, description: string) {
    contents.emit('did-fail-load', {}, ERROR_CODES[description] ?? -2, description, url, true, 1, 1);
  }

  devtools.on('Page.frameNavigated', ({ frame }) => {
    if (frame.parentId) return;
    if (frame.unreachableUrl) return fail(frame.unreachableUrl, 'ERR_FAILED');
    contents.state.url = frame.url + (frame.urlFragment ?? '');
    afterHistory(() => contents.emit('did-navigate', {}, contents.state.url, 200, 'OK'));
  });
  devtools.on('Page.navigatedWithinDocument', ({ frameId, url }) => {
    if (frameId !== targetId) return;
    contents.state.url = url;
    afterHistory(() => contents.emit('did-navigate-in-page', {}, url, true, 1, 1));
  });
  devtools.on('Page.frameStartedLoading', ({ frameId }) => {
    if (frameId !== targetId) return;
    contents.state.loading = true;
    contents.emit('did-start-loading', {});
  });
  devtools.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== targetId) return;
    contents.state.loading = false;
    afterHistory(() => contents.emit('did-stop-loading', {}));
  });
  devtools.on('Page.domContentEventFired', () => contents.emit('dom-ready', {}));
  devtools.on('Page.loadEventFired', () => contents.emit('did-finish-load', {}));

  // Every document is held until it is known whether it may load.
  devtools.on('Fetch.requestPaused', ({ requestId, request, frameId, redirectedRequestId }) => {
    const url = request.url + (request.urlFragment ?? '');
    const isMainFrame = frameId === targetId;
    const details = { url, isMainFrame, isSameDocument: false, frame: contents.mainFrame };
    const isOwn = isMainFrame && ownAddress === withoutFragment(url);
    const event = redirectedRequestId ? 'will-redirect' : 'will-navigate';
    const refused =
      !isOwn &&
      (isPrevented(contents, 'will-frame-navigate', details) ||
        (isMainFrame && isPrevented(contents, event, details, url, false, true)));
    const answer = refused
      ? devtools.send('Fetch.failRequest', { requestId, errorReason: 'Aborted' })
      : devtools.send('Fetch.continueRequest', { requestId });
    answer.catch(() => {}); // the page went elsewhere meanwhile
  });

  await Promise.all([
    devtools.send('Page.enable'),
    devtools.send('Fetch.enable', { patterns: [{ urlPattern: '*', resourceType: 'Document' }] }),
  ]);

  return {
    async load(url: string) {
      ownAddress = withoutFragment(url);
      const loaded = new Promise((resolve) => contents.once('did-stop-loading', resolve));
      const { errorText, loaderId } = await devtools.send('Page.navigate', { url });
      ownAddress = undefined;
      const error = errorText?.replace('net::', '');
      if (error && error !== ABORTED) fail(url, error);
      if (error) throw new Error(`${error} (${ERROR_CODES[error] ?? -2}) loading '${url}'`);
      if (loaderId) await loaded; // none: only the fragment has changed
    },
    async move(steps: number) {
      const { currentIndex, entries, first } = await refreshHistory();
      const entry = entries[currentIndex + steps];
      if (!entry || currentIndex + steps < first) return;
      ownAddress = withoutFragment(entry.url);
      await devtools.send('Page.navigateToHistoryEntry', { entryId: entry.id });
    },
    async reload(ignoreCache: boolean) {
      ownAddress = withoutFragment(contents.state.url);
      await devtools.send('Page.reload', { ignoreCache });
    },
  };
}

export type Navigation = Awaited<ReturnType<typeof createNavigation>>;
