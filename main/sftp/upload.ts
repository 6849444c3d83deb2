/*
 * Uploads a local file or a whole folder tree over SFTP. For a tree, the local scan comes first,
 * then the remote folders are made, and only then do the files go through storeFile, all within
 * one overSftp call. What the folder step learns spares questions later: names in new folders
 * count as free, and the right to rename is tested once for the older folder around them.
 */
import { stat } from 'node:fs/promises';
import { posix } from 'node:path';
import { withLocalFile } from '../storage/local-files';
import { joinRemotePath } from '../storage/names';
import { scanDir } from '../storage/scan';
import { logUploadStart } from '../storage/tasks';
import { reportBytes, type Transfer } from '../task/transfer';
import { logTree, moveFiles } from '../task/tree';
import type { OverSftp } from './connection';
import { ensureFolder } from './entries';
import { isNameFree, storeFile } from './store-file';

async function uploadDir(overSftp: OverSftp, localPath: string, base: string, transfer: Transfer) {
  const { signal, addLog } = transfer;
  const tree = await scanDir(localPath, { followLinks: true, signal });
  logTree('上传', tree, addLog);
  await overSftp(async (sftp) => {
    const madeIn = new Map<string, string>();
    for (const folder of [base, ...tree.folders.map((path) => joinRemotePath(base, path))]) {
      const parent = posix.dirname(folder);
      // A new folder inherits the older one its parent was made in: if /srv exists and base /srv/a
      // is new, /srv/a and /srv/a/b both map to /srv. A parent must come before its children for
      // this, so base leads the list.
      if (await ensureFolder(sftp, folder)) madeIn.set(folder, madeIn.get(parent) ?? parent);
    }
    // Asked along with the file before: over a long line, the question takes as long as a small file's contents.
    let nextNameFree: Promise<boolean> | undefined;
    await moveFiles('上传', tree.files, transfer, ({ path, relativePath }, next) => {
      const remotePath = joinRemotePath(base, relativePath);
      // Takes the answer requested during the previous file, so it has to be read before
      // nextNameFree is replaced below.
      const options = { madeIn: madeIn.get(posix.dirname(remotePath)), nameFree: nextNameFree };
      const nextPath = next && joinRemotePath(base, next.relativePath);
      // Not awaited, so the question travels while the current file is written.
      nextNameFree =
        nextPath && !madeIn.has(posix.dirname(nextPath)) ? isNameFree(sftp, nextPath) : undefined;
      return withLocalFile(path, (file) => storeFile(sftp, remotePath, file, options));
    });
  });
}

/** Makes the remote path a copy of a local file, or puts into it what a local folder holds. */
export async function uploadFile(
  overSftp: OverSftp,
  localPath: string,
  remotePath: string,
  transfer: Transfer,
) {
  const stats = await stat(localPath);
  if (stats.isDirectory()) return uploadDir(overSftp, localPath, remotePath, transfer);
  const { onProgress, addLog } = transfer;
  logUploadStart(localPath, stats.size, addLog);
  await withLocalFile(localPath, (file) => {
    const onWritten = (written: number) => reportBytes(onProgress, '上传', written, file.size);
    return overSftp((sftp) => storeFile(sftp, remotePath, file, { onWritten }));
  });
  addLog('上传完成');
}
