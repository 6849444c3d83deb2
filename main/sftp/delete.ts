import { posix } from 'node:path';
import { joinRemotePath, withoutTrailingSlashes } from '../storage/names';
import type { Transfer } from '../task/transfer';
import { withoutDots, type SftpChannel } from './channel';
import { failWith, withSftp } from './connection';
import { checkEntry } from './entries';

/** Removes a file, a link or a folder with everything in it; a link is never followed. */
export async function deleteItem(
  credentialId: number,
  targetPath: string,
  transfer: Transfer,
): Promise<void> {
  const { signal, onProgress, addLog } = transfer;
  // With a slash at its end, a link would stand for the folder it points to.
  const target = withoutTrailingSlashes(posix.normalize(targetPath));
  if (!target) throw new Error('不能删除根目录');
  let count = 0;

  async function deleteFile(sftp: SftpChannel, path: string): Promise<void> {
    addLog(`正在删除: ${path}`);
    await sftp.unlink(path).catch(failWith(`无法删除 ${path}`));
    onProgress(-1, `已删除 ${++count} 项`);
  }

  async function deleteRecursive(sftp: SftpChannel, path: string): Promise<void> {
    if (!(await sftp.lstat(path)).isDirectory()) return deleteFile(sftp, path);
    const entries = withoutDots(await sftp.readdir(path));
    for (const { filename, attrs } of entries) {
      signal.throwIfAborted();
      const entry = joinRemotePath(path, filename);
      await checkEntry(sftp, entry, entries);
      await (attrs.isDirectory() ? deleteRecursive : deleteFile)(sftp, entry);
    }
    await sftp.rmdir(path).catch(failWith(`无法删除 ${path}`));
  }

  addLog(`正在删除: ${target}`);
  const remove = async (sftp: SftpChannel) => {
    await checkEntry(sftp, target);
    await deleteRecursive(sftp, target);
  };
  await withSftp(credentialId, remove, { signal });
  addLog(`删除完成: ${target}`);
}
