import { posix } from 'node:path';

const MIME_MAP: Record<string, string> = {
  '.txt': 'text/plain',
  '.html': 'text/html',
  '.css': 'text/css',
  '.js': 'application/javascript',
  '.json': 'application/json',
  '.xml': 'application/xml',
  '.pdf': 'application/pdf',
  '.png': 'image/png',
  '.jpg': 'image/jpeg',
  '.jpeg': 'image/jpeg',
  '.gif': 'image/gif',
  '.svg': 'image/svg+xml',
  '.webp': 'image/webp',
  '.ico': 'image/x-icon',
  '.mp4': 'video/mp4',
  '.mp3': 'audio/mpeg',
  '.wav': 'audio/wav',
  '.zip': 'application/zip',
  '.gz': 'application/gzip',
  '.tar': 'application/x-tar',
  '.md': 'text/markdown',
  '.csv': 'text/csv',
};

export const extensionOf = (path: string) => posix.extname(path).toLowerCase();

export const getMimeType = (path: string) => MIME_MAP[extensionOf(path)] ?? 'application/octet-stream';

export const withoutTrailingSlashes = (path: string) => path.replace(/\/+$/, '');

/** The name under which a remote file or folder is saved. */
export const lastSegment = (path: string) => posix.basename(path) || 'download';

export const joinRemotePath = (folder: string, name: string) => `${withoutTrailingSlashes(folder)}/${name}`;

const { compare } = new Intl.Collator();

/** Folders first, then by name. */
export const inListingOrder = <Entry extends { name: string; isDir: boolean }>(a: Entry, b: Entry) =>
  Number(b.isDir) - Number(a.isDir) || compare(a.name, b.name);
