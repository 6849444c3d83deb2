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

const waitedFor = new Map<AbortController, WebContents>();
const watch = watchPageEnd((page) => {
  for (const [request, owner] of waitedFor) if (owner === page) request.abort(new Error('页面已关闭'));
});

/** The same work for a page that waits for it: its last argument is a signal that ends it together with the page. */
export const whilePageWaits =
  <Args extends unknown[], Result>(work: (...args: [...Args, signal: AbortSignal]) => Promise<Result>) =>
  async (page: WebContents, ...args: Args): Promise<Result> => {
    const request = new AbortController();
    watch(page);
    waitedFor.set(request, page);
    try {
      return await work(...args, request.signal);
    } catch (error) {
      throw request.signal.aborted ? request.signal.reason : error;
    } finally {
      waitedFor.delete(request);
    }
  };
