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
  s3List: request<(folder: InFolder & { continuationToken?: string | null }) => S3ListPage>('s3:list'),
  s3CreateFolder:
    request<(folder: InFolder & { folderName: string }) => { key: string; etag: string }>('s3:createFolder'),
  s3Delete:
    request<(target: StorageAccount & ({ keys: string[] } | { prefix: string })) => string>('s3:delete'),
  /** The file name only names the task. */
  s3Download: request<(object: ByKey & { filename?: string }) => string>('s3:download'),
  s3DownloadDir: request<(folder: StorageAccount & { prefix: string }) => string>('s3:download-dir'),
  /** The link lasts for so many seconds, an hour by default. */
  s3Presign: request<(object: ByKey & { expiresIn?: number }) => S3PresignResult>('s3:presign'),
  s3Preview: request<(object: ByKey) => S3PreviewResult>('s3:preview'),
  /** An item may be a folder, which keeps its name under the prefix. */
  s3Upload: request<(upload: InFolder & { items: { localPath: string }[] }) => string>('s3:upload'),
  s3SelectFiles: selectFiles('s3:select-files'),
  s3SelectFolder: selectFolder('s3:select-folder'),
  s3StatFile: statFile('s3:stat-file'),
};
