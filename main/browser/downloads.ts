/*
 * Decides which downloads of the browser session go ahead, and keeps the list of them that windows
 * and listeners see. A wanted download is recorded, given its path and followed through its events
 * until end() closes the record; an unwanted one is stopped before it starts. An entry counts as
 * active as long as it holds its live item, and cancelling, clearing and trimming all go by that.
 * Each change ends in notify(), which hands the whole list to the listeners.
 */
import { rm } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { app, type DownloadItem, type Session, type WebContents } from 'electron';
import { browser, type BrowserDownloadRecord } from '@bridge/window';
import { handle, listen, messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { releaseSavePath, resolveSavePath, sanitizeFilename } from '../core/save-path';
import { startOf } from '../window/links';
import { isWanted } from './presses';

const TITLE = '浏览器下载';
const MAX_FINISHED = 20;

/** Newest last. The live download is there until it ends. */
const records = new Map<number, { record: BrowserDownloadRecord; item: DownloadItem | null }>();
const listeners = new Set<(downloads: BrowserDownloadRecord[]) => void>();
let lastId = 0;

/**
 * Newest first, and copies, so that a receiver can neither change a record nor see it change
 * later.
 */
const downloadList = () => [...records.values()].map(({ record }) => ({ ...record })).reverse();

/** Answers a function that ends the subscription. */
export function onDownloadsChanged(listener: (downloads: BrowserDownloadRecord[]) => void): () => void {
  listeners.add(listener);
  return () => void listeners.delete(listener);
}

export const browserDownloadCompletedPaths = () =>
  downloadList()
    .filter(({ state }) => state === 'completed')
    .map(({ savePath }) => savePath);

function notify(): void {
  const downloads = downloadList();
  // The try stands inside the loop: a listener that throws is logged and the ones after it are
  // still told.
  for (const listener of listeners)
    try {
      listener(downloads);
    } catch (error) {
      logger.error(TITLE, messageOf(error));
    }
}

function forgetFinished(keep: number): void {
  const finished = [...records].filter(([, { item }]) => !item);
  // The oldest go first, as the map keeps the order of starting. Without the lower bound of 0, 15
  // finished and 20 to keep would give -5, which slice counts from the end, and ten would be lost.
  for (const [id] of finished.slice(0, Math.max(0, finished.length - keep))) records.delete(id);
}

function chooseSavePath(filename: string): string {
  try {
    return resolveSavePath(filename);
  } catch {
    // There is no downloads folder and none can be made: the download fails on its own, for the operator to see.
    return join(app.getPath('downloads'), sanitizeFilename(filename));
  }
}

function follow(item: DownloadItem): void {
  // Strips any folders from the name the site suggests; 'download' stands in when nothing is left.
  const filename = basename(item.getFilename()) || 'download';
  const record: BrowserDownloadRecord = {
    id: ++lastId,
    filename,
    url: item.getURL(),
    savePath: chooseSavePath(filename),
    received: 0,
    total: item.getTotalBytes(),
    state: 'progressing',
  };
  const download = { record, item: item as DownloadItem | null };
  records.set(record.id, download);
  // With a path set, the platform does not ask where to save. It has to happen while
  // 'will-download' is being handled.
  item.setSavePath(record.savePath);

  function end(state: 'completed' | 'cancelled' | 'interrupted'): void {
    // The first ending counts. A later one finds the item gone and changes nothing.
    if (!download.item) return;
    download.item = null;
    record.received = item.getReceivedBytes();
    record.state = state;
    // What did arrive of a failed download is removed without waiting; a file that was never
    // written is no error.
    if (state !== 'completed') void rm(record.savePath, { force: true }).catch(() => {});
    releaseSavePath(record.savePath);
    forgetFinished(MAX_FINISHED);
    notify();
  }

  item.on('updated', (_event, state) => {
    if (state === 'interrupted') {
      // The platform would wait for somebody to resume it, and nobody can.
      end('interrupted');
      // By now end() has let go of the item, so the 'done' that follows cannot turn 'interrupted'
      // into 'cancelled'.
      item.cancel();
      return;
    }
    record.received = item.getReceivedBytes();
    record.total = item.getTotalBytes();
    record.state = item.isPaused() ? 'paused' : 'progressing';
    notify();
  });
  item.once('done', (_event, state) => end(state));
  notify();
}

/** Keeps account of the session's downloads; those that the operator asked for go to the downloads folder at once. */
export function attachBrowserDownloads(session: Session, { onRefused }: { onRefused: () => void }): void {
  // Holds pages weakly, so a closed one is not kept in memory for having been refused.
  const refused = new WeakSet<WebContents>();
  session.on('will-download', (event, item, page) => {
    if (isWanted(item, page)) return follow(item);
    event.preventDefault();
    onRefused();
    // A page may try without end.
    if (!page || refused.has(page)) return;
    refused.add(page);
    // Logged once for each page, whereas onRefused is called at every attempt.
    logger.warning(TITLE, `已拦截网页自行发起的下载: ${startOf(item.getURL())}`);
  });
  handle(browser.browserDownloadList, downloadList);
  // The id comes from a window and may be anything: an unknown or finished download has no item to
  // cancel. The record changes when the item reports 'done'.
  listen(browser.browserDownloadCancel, (_page, id) => records.get(id as number)?.item?.cancel());
  listen(browser.browserDownloadClear, () => {
    forgetFinished(0);
    notify();
  });
}
