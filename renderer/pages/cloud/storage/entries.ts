/** A folder of one credential: what a listing belongs to, and where an action goes. */
export interface StorageFolder {
  credentialId: number;
  /** The names from the root on, each followed by "/"; empty for the root. */
  prefix: string;
}

export interface StorageEntry {
  name: string;
  isDir: boolean;
  isLink?: boolean;
  /** The ".." that an SFTP server lists. In a bucket, that is a name like any other. */
  isParent?: boolean;
  /** No request can name it, so it is only shown. */
  isUnreachable?: boolean;
  size?: number;
  mode?: number;
  mtime?: string | null;
}

/** An entry together with the folder in which it was listed. */
export interface PlacedEntry {
  folder: StorageFolder;
  entry: StorageEntry;
}

export const parentOf = (prefix: string) => prefix.replace(/[^/]*\/$/, '');

export const kindLabel = ({ name, isDir }: StorageEntry) => `${isDir ? '文件夹' : '文件'}"${name}"`;

export const formatMode = (mode?: number) =>
  typeof mode === 'number' ? `0${(mode & 0o777).toString(8)}` : '-';

export type EntryAction = 'enter' | 'download' | 'preview' | 'presign' | 'rename' | 'remove';
