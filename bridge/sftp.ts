import { request } from './declare';
import { selectFiles, selectFolder, statFile, type FilePreview, type StorageAccount } from './storage';

/** Describes the entry itself: a link is never a folder, whatever it points to. */
export interface SftpListItem {
  name: string;
  size: number;
  /** File type and permission bits. */
  mode?: number;
  isDir: boolean;
  isLink: boolean;
  mtime: string | null;
}

export interface SftpListing {
  path: string;
  /** "..", then the folders with ".", then the rest. */
  items: SftpListItem[];
}

export interface SftpUploadSource {
  /** A file or a folder. */
  localPath: string;
  /** The full path that it becomes. */
  remotePath: string;
}

type ByPath = StorageAccount & { path: string };
type ByRemotePath = StorageAccount & { remotePath: string };
type Move = { oldPath: string; newPath: string };

/** Deletions, downloads and uploads return their task's id. */
export const sftp = {
  'sftp:list': request<(folder: ByPath) => SftpListing>(),
  'sftp:preview': request<(file: ByRemotePath) => FilePreview>(),
  'sftp:mkdir': request<(folder: ByPath) => { success: true; path: string }>(),
  'sftp:rename': request<(move: StorageAccount & Move) => { success: true } & Move>(),
  'sftp:delete': request<(entry: ByPath) => string>(),
  'sftp:upload': request<(upload: StorageAccount & { items: SftpUploadSource[] }) => string>(),
  'sftp:select-files': selectFiles,
  'sftp:stat-file': statFile,
  'sftp:select-folder': selectFolder,
  'sftp:download': request<(file: ByRemotePath) => string>(),
  'sftp:download-dir': request<(folder: ByRemotePath) => string>(),
};
