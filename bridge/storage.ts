/** What the three stores (S3, SFTP, WebDAV) share. */
import { request } from './declare';

/** An id that a page takes from its address may be a text; the main process checks it. */
export interface StorageAccount {
  credentialId: number | string;
}

/** A text of at most 1 MiB or an image of at most 5 MiB; the size is in bytes. */
export type FilePreview = { mimeType: string; fileName: string; size: number } & (
  { type: 'text'; content: string } | { type: 'image'; dataUrl: string }
);

export interface LocalChoice {
  canceled: boolean;
  filePaths: string[];
}

/** Every store offers these three under its own name. */
export const selectFiles = request<() => LocalChoice>;
export const selectFolder = request<() => LocalChoice>;
export const statFile = request<(filePath: string) => { size: number }>;
