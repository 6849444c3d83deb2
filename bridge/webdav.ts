import { request } from './declare';
import type { LongList } from './json';
import { selectFiles, selectFolder, statFile, type StorageAccount } from './storage';

export interface WebdavListItem {
  name: string;
  size: number;
  isDir: boolean;
  mtime: string | null;
  /** Its name is in another encoding and stands as it came, so that no request can name it. */
  isUnreachable?: boolean;
}

/** Folders first. */
export interface WebdavListing extends LongList<WebdavListItem> {
  path: string;
}

/** Without a path, the root. */
type InFolder = StorageAccount & { path?: string };
type ByPath = StorageAccount & { path: string };

/** Deletions, downloads and uploads return their task's id. */
export const webdav = {
  webdavList: request<(folder: InFolder) => WebdavListing>('webdav:list'),
  webdavMkdir: request<(folder: InFolder & { folderName: string }) => { path: string }>('webdav:mkdir'),
  /** Takes files only. */
  webdavUpload: request<(upload: InFolder & { items: { localPath: string }[] }) => string>('webdav:upload'),
  webdavDownload: request<(file: ByPath) => string>('webdav:download'),
  webdavDelete: request<(entry: ByPath) => string>('webdav:delete'),
  webdavRename:
    request<(entry: ByPath & { newName: string }) => { from: string; to: string }>('webdav:rename'),
  webdavSelectFiles: selectFiles('webdav:select-files'),
  webdavSelectFolder: selectFolder('webdav:select-folder'),
  webdavStatFile: statFile('webdav:stat-file'),
};
