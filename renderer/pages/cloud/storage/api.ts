import { allItems } from '@bridge/json';
import type { S3PresignResult } from '@bridge/s3';
import type { FilePreview, LocalChoice } from '@bridge/storage';
import type { PlacedEntry, StorageEntry, StorageFolder } from './entries';

export interface Listing {
  entries: StorageEntry[];
  /** Starts the next page, where the server pages. */
  nextToken?: string | null;
}

export interface LocalFile {
  path: string;
  name: string;
}

type StartTask = (target: PlacedEntry) => Promise<string>;

/** What a kind of storage can do. The page offers nothing for a request that is left out. */
export interface StorageRequests {
  list: (folder: StorageFolder, token?: string) => Promise<Listing>;
  createFolder: (folder: StorageFolder, name: string) => Promise<unknown>;
  rename?: (target: PlacedEntry, newName: string) => Promise<unknown>;
  preview?: (target: PlacedEntry) => Promise<FilePreview>;
  presign?: (target: PlacedEntry, expiresIn: number) => Promise<S3PresignResult>;
  download: StartTask;
  downloadFolder?: StartTask;
  remove: StartTask;
  upload: (folder: StorageFolder, files: LocalFile[]) => Promise<string>;
  selectFiles: () => Promise<LocalChoice>;
  selectFolder?: () => Promise<LocalChoice>;
  statFile: (path: string) => Promise<{ size: number }>;
}

const localPaths = (files: LocalFile[]) => files.map(({ path }) => ({ localPath: path }));

const objectOf = ({ folder, entry }: PlacedEntry) => ({
  credentialId: folder.credentialId,
  key: folder.prefix + entry.name,
});
const subfolderOf = ({ folder, entry }: PlacedEntry) => ({
  ...folder,
  prefix: `${folder.prefix}${entry.name}/`,
});

export const s3Requests: StorageRequests = {
  async list(folder, continuationToken) {
    const { prefixes, objects, nextToken } = await api.s3List({
      ...folder,
      ...(continuationToken && { continuationToken }),
    });
    const entries = [
      ...prefixes.map((name) => ({ name, isDir: true })),
      ...objects.map(({ name, size, lastModified }) => ({ name, isDir: false, size, mtime: lastModified })),
    ];
    return { entries, nextToken };
  },
  createFolder: (folder, folderName) => api.s3CreateFolder({ ...folder, folderName }),
  preview: (target) => api.s3Preview(objectOf(target)),
  presign: (target, expiresIn) => api.s3Presign({ ...objectOf(target), expiresIn }),
  download: (target) => api.s3Download({ ...objectOf(target), filename: target.entry.name }),
  downloadFolder: (target) => api.s3DownloadDir(subfolderOf(target)),
  remove(target) {
    const { credentialId, key } = objectOf(target);
    return api.s3Delete(target.entry.isDir ? subfolderOf(target) : { credentialId, keys: [key] });
  },
  upload: (folder, files) => api.s3Upload({ ...folder, items: localPaths(files) }),
  selectFiles: () => api.s3SelectFiles(),
  selectFolder: () => api.s3SelectFolder(),
  statFile: (path) => api.s3StatFile(path),
};

const childPath = ({ prefix }: StorageFolder, name: string) => `/${prefix}${name}`;
const folderAt = ({ credentialId, prefix }: StorageFolder) => ({
  credentialId,
  path: `/${prefix.slice(0, -1)}`,
});
const entryAt = ({ folder, entry }: PlacedEntry) => ({
  credentialId: folder.credentialId,
  path: childPath(folder, entry.name),
});

function remoteFileOf(target: PlacedEntry) {
  const { credentialId, path } = entryAt(target);
  return { credentialId, remotePath: path };
}

export const sftpRequests: StorageRequests = {
  async list(folder) {
    const entries = allItems(await api.sftpList(folderAt(folder)))
      .filter(({ name }) => name !== '.')
      .map((item) => (item.name === '..' ? { ...item, isDir: true, isParent: true } : item));
    return { entries };
  },
  createFolder: (folder, name) =>
    api.sftpMkdir({ credentialId: folder.credentialId, path: childPath(folder, name) }),
  rename: ({ folder, entry }, newName) =>
    api.sftpRename({
      credentialId: folder.credentialId,
      oldPath: childPath(folder, entry.name),
      newPath: childPath(folder, newName),
    }),
  preview: (target) => api.sftpPreview(remoteFileOf(target)),
  download: (target) => api.sftpDownload(remoteFileOf(target)),
  downloadFolder: (target) => api.sftpDownloadDir(remoteFileOf(target)),
  remove: (target) => api.sftpDelete(entryAt(target)),
  upload: (folder, files) =>
    api.sftpUpload({
      credentialId: folder.credentialId,
      items: files.map(({ path, name }) => ({ localPath: path, remotePath: childPath(folder, name) })),
    }),
  selectFiles: () => api.sftpSelectFiles(),
  selectFolder: () => api.sftpSelectFolder(),
  statFile: (path) => api.sftpStatFile(path),
};

export const webdavRequests: StorageRequests = {
  list: async (folder) => ({ entries: allItems(await api.webdavList(folderAt(folder))) }),
  createFolder: (folder, folderName) => api.webdavMkdir({ ...folderAt(folder), folderName }),
  rename: (target, newName) => api.webdavRename({ ...entryAt(target), newName }),
  download: (target) => api.webdavDownload(entryAt(target)),
  remove: (target) => api.webdavDelete(entryAt(target)),
  upload: (folder, files) => api.webdavUpload({ ...folderAt(folder), items: localPaths(files) }),
  selectFiles: () => api.webdavSelectFiles(),
  statFile: (path) => api.webdavStatFile(path),
};
