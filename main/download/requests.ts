/*
 * Binds the download channels to their functions. Those that start a transfer go through
 * `handleFrom` and return a string to it; those that open something go through `listen`.
 */
import { app } from 'electron';
import { download } from '@bridge/download';
import { handleFrom, listen } from '../core/ipc';
import { abandonTransfers } from '../task/transfer';
import { downloadExternal } from './external';
import { downloadNodeFile } from './node-file';
import { downloadNodeDir } from './node-folder';
import { openFile, openFolder, showInFolder } from './open';

export function registerDownloadIpc(): void {
  handleFrom(download.downloadNodeFile, downloadNodeFile);
  handleFrom(download.downloadNodeDir, downloadNodeDir);
  handleFrom(download.downloadExternal, downloadExternal);
  listen(download.downloadOpenFile, (_page, path) => openFile(path));
  listen(download.downloadShowInFolder, (_page, path) => showInFolder(path));
  listen(download.downloadOpenFolder, openFolder);
  // Transfers still running are abandoned when the app is about to quit.
  app.on('will-quit', abandonTransfers);
}
