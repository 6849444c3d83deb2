/*
 * Serves the file browser's short SFTP tasks: listing, creating a folder, renaming and previewing.
 * Each call gets its own connection, which ends with the work passed to it, and a request without
 * a reply fails after the page's idle limit. Failures of listing, creating and renaming get a
 * prefix that names the action.
 */
import type { FileEntryWithStats } from 'ssh2';
import type { SftpListing, SftpListItem } from '@bridge/sftp';
import type { FilePreview } from '@bridge/storage';
import { PAGE_IDLE_LIMIT } from '../storage/idle-limit';
import { listInSteps, MAX_LISTED } from '../storage/listing';
import { getMimeType, inListingOrder } from '../storage/names';
import { classifyFile, readPreview } from '../storage/preview';
import { failWith, withSftp, type Sftp } from './connection';
import { checkEntry, createFolder, renameEntry, statFile } from './entries';
import { readRemoteFile } from './pieces';

const forPage = <Result>(credentialId: number, work: (sftp: Sftp) => Promise<Result>, signal?: AbortSignal) =>
  withSftp(credentialId, work, { idleLimit: PAGE_IDLE_LIMIT, signal });

/**
 * SFTP gives times in seconds and Date wants milliseconds. A time that is missing or 0 becomes
 * null, and an unknown mode is left out altogether.
 */
const toListItem = ({ filename, attrs }: FileEntryWithStats): SftpListItem => ({
  name: filename,
  size: attrs.size ?? 0,
  ...(attrs.mode !== undefined && { mode: attrs.mode }),
  isDir: attrs.isDirectory(),
  isLink: attrs.isSymbolicLink(),
  mtime: attrs.mtime ? new Date(attrs.mtime * 1000).toISOString() : null,
});

/**
 * If a is "..", this gives 0 - 1 = -1 and a goes first; for two other names it gives 0, and the
 * usual order decides.
 */
const parentFirst = (a: SftpListItem, b: SftpListItem) => Number(b.name === '..') - Number(a.name === '..');

const inOrder = (a: SftpListItem, b: SftpListItem) => parentFirst(a, b) || inListingOrder(a, b);

export async function listDir(credentialId: number, path: string, signal: AbortSignal): Promise<SftpListing> {
  const read = (sftp: Sftp) =>
    checkEntry(sftp, path)
      .then(() => sftp.readdir(path, MAX_LISTED))
      .catch(failWith('读取目录失败'));
  // The connection has already ended when the entries are converted and sorted, so a long list
  // doesn't hold it open.
  return { path, ...(await listInSteps(await forPage(credentialId, read, signal), toListItem, inOrder)) };
}

export const createDir = (credentialId: number, path: string) =>
  forPage(credentialId, async (sftp) => {
    await createFolder(sftp, path).catch(failWith('创建目录失败'));
    return { success: true as const, path };
  });

export const renameItem = (credentialId: number, oldPath: string, newPath: string) =>
  forPage(credentialId, async (sftp) => {
    await renameEntry(sftp, oldPath, newPath).catch(failWith('重命名失败'));
    return { success: true as const, oldPath, newPath };
  });

export async function previewFile(credentialId: number, path: string): Promise<FilePreview> {
  const kind = classifyFile(path);
  return forPage(credentialId, async (sftp) => {
    const { size = 0 } = await statFile(sftp, path);
    const body = readRemoteFile(sftp, path, size);
    // The await must stay inside this callback, since the connection closes once the callback
    // settles. The size comes last and so overrides one from the preview.
    return { ...(await readPreview(kind, { reportedSize: size, mimeType: getMimeType(path), body })), size };
  });
}
