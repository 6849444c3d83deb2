import { posix } from 'node:path';
import { joinRemotePath, withoutTrailingSlashes } from '../storage/names';
import type { Transfer } from '../task/transfer';
import { withoutDots, type SftpChannel } from './channel';
import { withSftp } from './connection';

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
    await sftp.unlink(path);
    onProgress(-1, `已删除 ${++count} 项`);
  }

  async function deleteRecursive(sftp: SftpChannel, path: string): Promise<void> {
    if (!(await sftp.lstat(path)).isDirectory()) return deleteFile(sftp, path);
    for (const { filename, attrs } of withoutDots(await sftp.readdir(path))) {
      signal.throwIfAborted();
      await (attrs.isDirectory() ? deleteRecursive : deleteFile)(sftp, joinRemotePath(path, filename));
    }
    await sftp.rmdir(path);
  }

  addLog(`正在删除: ${target}`);
  await withSftp(credentialId, (sftp) => deleteRecursive(sftp, target), { signal });
  addLog(`删除完成: ${target}`);
}
