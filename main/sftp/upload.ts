import { stat } from 'node:fs/promises';
import { withLocalFile } from '../storage/local-files';
import { joinRemotePath } from '../storage/names';
import { scanDir } from '../storage/scan';
import { logUploadStart } from '../storage/tasks';
import { reportBytes, type Transfer } from '../task/transfer';
import { logTree, moveFiles } from '../task/tree';
import type { SftpChannel } from './channel';
import { withSftp } from './connection';
import { ensureFolder } from './entries';
import { writeRemoteFile } from './pieces';

async function uploadDir(credentialId: number, localPath: string, base: string, transfer: Transfer) {
  const { signal, addLog } = transfer;
  const tree = await scanDir(localPath, { followLinks: true, signal });
  logTree('上传', tree, addLog);
  const upload = async (sftp: SftpChannel) => {
    await ensureFolder(sftp, base);
    for (const folder of tree.folders) await ensureFolder(sftp, joinRemotePath(base, folder));
    await moveFiles('上传', tree.files, transfer, ({ path, relativePath }) =>
      withLocalFile(path, (file) => writeRemoteFile(sftp, joinRemotePath(base, relativePath), file)),
    );
  };
  await withSftp(credentialId, upload, { signal });
}

/** Makes the remote path a copy of a local file, or puts into it what a local folder holds. */
export async function uploadFile(
  credentialId: number,
  localPath: string,
  remotePath: string,
  transfer: Transfer,
) {
  const stats = await stat(localPath);
  if (stats.isDirectory()) return uploadDir(credentialId, localPath, remotePath, transfer);
  const { signal, onProgress, addLog } = transfer;
  logUploadStart(localPath, stats.size, addLog);
  await withLocalFile(localPath, (file) => {
    const report = (written: number) => reportBytes(onProgress, '上传', written, file.size);
    return withSftp(credentialId, (sftp) => writeRemoteFile(sftp, remotePath, file, report), { signal });
  });
  addLog('上传完成');
}
