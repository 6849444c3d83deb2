import { request } from './declare';
import { selectFiles, selectFolder, statFile, type FilePreview, type StorageAccount } from './storage';

export interface S3ObjectEntry {
  key: string;
  /** The key without the listed prefix. */
  name: string;
  size: number;
  lastModified: string | null;
  etag: string;
}

/** At most 20 entries, files and folders together. */
export interface S3ListPage {
  objects: S3ObjectEntry[];
  /** The names of the sub-folders, without a slash. */
  prefixes: string[];
  nextToken: string | null;
  isTruncated: boolean;
}

export interface S3PresignResult {
  url: string;
  mimeType: string;
  fileName: string;
}

export type S3PreviewResult = FilePreview;

/** A prefix ends in "/"; that of the root is empty. */
type InFolder = StorageAccount & { prefix?: string };
type ByKey = StorageAccount & { key: string };

/** Deletions, downloads and uploads return their task's id. */
export const s3 = {
  's3:list': request<(folder: InFolder & { continuationToken?: string | null }) => S3ListPage>(),
  's3:createFolder': request<(folder: InFolder & { folderName: string }) => { key: string; etag: string }>(),
  's3:delete': request<(target: StorageAccount & ({ keys: string[] } | { prefix: string })) => string>(),
  /** The file name only names the task. */
  's3:download': request<(object: ByKey & { filename?: string }) => string>(),
  's3:download-dir': request<(folder: StorageAccount & { prefix: string }) => string>(),
  /** The link lasts for so many seconds, an hour by default. */
  's3:presign': request<(object: ByKey & { expiresIn?: number }) => S3PresignResult>(),
  's3:preview': request<(object: ByKey) => S3PreviewResult>(),
  /** An item may be a folder, which keeps its name under the prefix. */
  's3:upload': request<(upload: InFolder & { items: { localPath: string }[] }) => string>(),
  's3:select-files': selectFiles,
  's3:select-folder': selectFolder,
  's3:stat-file': statFile,
};
