import type { DownloadItem, WebContents } from 'electron';

/** The beginning of a press, whatever it is made with. */
const PRESSES = ['mouseDown', 'keyDown', 'rawKeyDown', 'gestureTap'];

/** By page: how many presses have not led to anything yet. A file may take its page minutes to prepare. */
const presses = new WeakMap<WebContents, number>();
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

/** Counts what is pressed in a page. The next one that comes into its tab begins anew. */
export function watchPresses(page: WebContents): void {
  page.on('input-event', (_event, { type }) => {
    if (PRESSES.includes(type)) presses.set(page, (presses.get(page) ?? 0) + 1);
  });
  page.on('did-navigate', () => {
    showing.add(page);
    presses.delete(page);
  });
}

/** Whether there is a press that a pop-up or a download may come from, which is used up by it. */
export function takePress(page: WebContents): boolean {
  const count = presses.get(page) ?? 0;
  if (count) presses.set(page, count - 1);
  return count > 0;
}

/** Whether the operator asked for a download, by a press in its page or by opening its address. */
export function isWanted(item: DownloadItem, page: WebContents): boolean {
  const [address = ''] = item.getURLChain();
  return (
    takePress(page) ||
    item.hasUserGesture() ||
    (!showing.has(page) && opened.delete(withoutFragment(address)))
  );
}
