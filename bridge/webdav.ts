import { request } from './declare';
import { selectFiles, selectFolder, statFile, type StorageAccount } from './storage';

export interface WebdavListItem {
  name: string;
  size: number;
  isDir: boolean;
  mtime: string | null;
}

export interface WebdavListing {
  path: string;
  /** Folders first. */
  items: WebdavListItem[];
}

/** Without a path, the root. */
type InFolder = StorageAccount & { path?: string };
type ByPath = StorageAccount & { path: string };

/** Deletions, downloads and uploads return their task's id. */
export const webdav = {
  'webdav:list': request<(folder: InFolder) => WebdavListing>(),
  'webdav:mkdir': request<(folder: InFolder & { folderName: string }) => { path: string }>(),
  /** Takes files only. */
  'webdav:upload': request<(upload: InFolder & { items: { localPath: string }[] }) => string>(),
  'webdav:download': request<(file: ByPath) => string>(),
  'webdav:delete': request<(entry: ByPath) => string>(),
  'webdav:rename': request<(entry: ByPath & { newName: string }) => { from: string; to: string }>(),
  'webdav:select-files': selectFiles,
  'webdav:select-folder': selectFolder,
  'webdav:stat-file': statFile,
};
