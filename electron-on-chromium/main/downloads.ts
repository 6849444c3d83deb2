/*
 * Follows the downloads of one browser context and hands each to the session's 'will-download'
 * listeners as a DownloadItem. Chromium writes the file under its guid in a temporary folder, and
 * progress events find their item by that guid. If the listeners neither prevent the download nor
 * set a path, a save dialog decides.
 */
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import { temporaryFolder } from '../chromium/guardian';
import { dialog } from './dialog';
import { DownloadItem } from './downloadItem';
import { getPath } from './paths';
import { isPrevented } from './preventable';
import type { BrowserContext, Session } from './session';
import { contentsOfFrame } from './webContents';

/** Tells the session of every download that its pages start. */
export async function followDownloads(session: Session, { browser, browserContextId }: BrowserContext) {
  const { devtools } = browser;
  const downloadPath = join(temporaryFolder(), 'downloads');
  const items = new Map<string, DownloadItem>();
  mkdirSync(downloadPath, { recursive: true });

  devtools.on('Browser.downloadWillBegin', ({ frameId, guid, url, suggestedFilename }) => {
    const contents = contentsOfFrame(frameId);
    // The events come over the browser's shared connection, so a frame of another session, or one
    // without known contents, is passed over here.
    if (contents?.session !== session) return;
    const stop = () =>
      void devtools.send('Browser.cancelDownload', { guid, browserContextId }).catch(() => {});
    // A link that says so itself is saved without a request for a document.
    const request = contents.request.urls.includes(url)
      ? contents.request
      : { urls: [url], isPressed: contents.isPressed() };
    const item = new DownloadItem(request, suggestedFilename, join(downloadPath, guid), stop);
    items.set(guid, item);
    // The listeners run first, so a path they set already shows in getSavePath and no dialog
    // opens.
    if (isPrevented(session, 'will-download', {}, item, contents)) item.cancel();
    else if (!item.getSavePath()) item.placed = askWhereToSave(item);
  });
  devtools.on('Browser.downloadProgress', (progress) => {
    void items.get(progress.guid)?.progress(progress);
    if (progress.state !== 'inProgress') items.delete(progress.guid);
  });
  // Sent last, so that both handlers are in place before events are enabled.
  await devtools.send('Browser.setDownloadBehavior', {
    behavior: 'allowAndName',
    browserContextId,
    downloadPath,
    eventsEnabled: true,
  });
}

async function askWhereToSave(item: DownloadItem) {
  const defaultPath = join(getPath('downloads'), item.getFilename());
  // A dialog that fails counts as one left empty: the download is cancelled.
  const { filePath } = await dialog.showSaveDialog({ defaultPath }).catch(() => ({ filePath: '' }));
  if (filePath) item.setSavePath(filePath);
  else item.cancel();
}
