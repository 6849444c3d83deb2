import { app } from 'electron';
import { handleFrom, listen } from '../core/ipc';
import { downloadExternal } from './external';
import { downloadNodeFile } from './node-file';
import { downloadNodeDir } from './node-folder';
import { openFile, openFolder, showInFolder } from './open';
import { abandonTransfers } from '../task/transfer';

export function registerDownloadIpc(): void {
  handleFrom('download:node-file', downloadNodeFile);
  handleFrom('download:node-dir', downloadNodeDir);
  handleFrom('download:external', downloadExternal);
  listen('download:open-file', (_page, path) => openFile(path));
  listen('download:show-in-folder', (_page, path) => showInFolder(path));
  listen('download:open-folder', openFolder);
  app.on('will-quit', abandonTransfers);
}
