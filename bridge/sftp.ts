import { request } from './declare';
import type { LongList } from './json';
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

/** "..", then the folders with ".", then the rest. */
export interface SftpListing extends LongList<SftpListItem> {
  path: string;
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
  sftpList: request<(folder: ByPath) => SftpListing>('sftp:list'),
  sftpPreview: request<(file: ByRemotePath) => FilePreview>('sftp:preview'),
  sftpMkdir: request<(folder: ByPath) => { success: true; path: string }>('sftp:mkdir'),
  sftpRename: request<(move: StorageAccount & Move) => { success: true } & Move>('sftp:rename'),
  sftpDelete: request<(entry: ByPath) => string>('sftp:delete'),
  sftpUpload: request<(upload: StorageAccount & { items: SftpUploadSource[] }) => string>('sftp:upload'),
  sftpSelectFiles: selectFiles('sftp:select-files'),
  sftpStatFile: statFile('sftp:stat-file'),
  sftpSelectFolder: selectFolder('sftp:select-folder'),
  sftpDownload: request<(file: ByRemotePath) => string>('sftp:download'),
  sftpDownloadDir: request<(folder: ByRemotePath) => string>('sftp:download-dir'),
};
