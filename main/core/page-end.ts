import type { WebContents } from 'electron';

/**
 * Returns the function that names a page to be watched, as often as one likes. `onEnd` is called whenever that page can
 * no longer know what it had open: its window has closed, it has crashed or it was loaded again.
 */
export function watchPageEnd(onEnd: (page: WebContents) => void): (page: WebContents) => void {
  const watchedPages = new WeakSet<WebContents>();
  return (page) => {
    if (watchedPages.has(page)) return;
    watchedPages.add(page);
    page.on('destroyed', () => onEnd(page));
    page.on('render-process-gone', () => onEnd(page));
    page.on('did-navigate', () => onEnd(page));
  };
}
