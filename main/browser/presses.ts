import type { DownloadItem, WebContents } from 'electron';

/** As long as a press counts for what a page does upon it; in Chromium too. */
const COUNTS_FOR_MS = 5_000;
const PRESSES = ['mouseDown', 'mouseUp', 'keyDown', 'rawKeyDown', 'gestureTap'];

/** Addresses that the operator opened in a tab of their own. Each may turn out to be a file. */
const opened = new Set<string>();
/** Tabs that have shown a page: their first address was none. */
const showing = new WeakSet<WebContents>();

const withoutFragment = (url: string) => url.split('#')[0]!;

/** Remembers who opened an address in a new tab: the operator, or a page by itself. */
export function rememberOpened(url: string, byOperator = true): void {
  if (byOperator) opened.add(withoutFragment(url));
  else opened.delete(withoutFragment(url));
}

/** Follows a page's input. The answer tells whether the operator's last press is still good for a pop-up, and uses it up. */
export function watchPresses(page: WebContents): () => boolean {
  let pressedAt = -Infinity;
  page.on('input-event', (_event, { type }) => {
    if (PRESSES.includes(type)) pressedAt = Date.now();
  });
  page.on('did-navigate', () => showing.add(page));
  return () => {
    const isRecent = Date.now() - pressedAt < COUNTS_FOR_MS;
    pressedAt = -Infinity;
    return isRecent;
  };
}

/** Whether the operator asked for a download, by a press in its page or by opening its address. */
export function isWanted(item: DownloadItem, page: WebContents): boolean {
  const [address = ''] = item.getURLChain();
  return item.hasUserGesture() || (!showing.has(page) && opened.delete(withoutFragment(address)));
}
