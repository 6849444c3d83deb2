/*
 * Registers the handlers through which a page works with files on an SFTP server. Arguments pass
 * through withAccount and the path checks before any of them is used on the server. Short requests
 * answer with their result; deletions, uploads and downloads start a storage task, return its
 * string at once and do their work in the callback, which gets a `transfer` to report to and be
 * cancelled by.
 */
import type { WebContents } from 'electron';
import { sftp } from '@bridge/sftp';
import { handle, handleFrom, logged } from '../core/ipc';
import { whilePageWaits } from '../core/page-end';
import { validateItems, validateRemotePath, withAccount } from '../storage/checks';
import { registerLocalFileIpc } from '../storage/local-files';
import { lastSegment } from '../storage/names';
import { startStorageTask, uploadItems, uploadTaskName } from '../storage/tasks';
import { createDir, listDir, previewFile, renameItem } from './browse';
import { shareSftp } from './connection';
import { deleteItem } from './delete';
import { downloadDir, downloadFile } from './download';
import { uploadFile } from './upload';

function startDeletion(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const path = validateRemotePath(given.path, 'path');
  // Thrown before startStorageTask, so a relative path fails the request and no task appears. The
  // root passes this check and is refused later, within the task.
  if (!path.startsWith('/')) throw new Error('path 必须为绝对路径（以/开头）');
  return startStorageTask(
    {
      page,
      name: `删除 ${path}`,
      type: 'sftp-delete',
      data: { credentialId, path },
      logTitle: 'SFTP 删除任务',
    },
    (transfer) => deleteItem(credentialId, path, transfer),
  );
}

function startUpload(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  // The label names the item in question, so that an error about one path among several can be
  // traced to it.
  const items = validateItems(given.items, '文件/文件夹', ({ remotePath }, label) => ({
    remotePath: validateRemotePath(remotePath, `${label}.remotePath`),
  }));
  // The connection is shared around the whole of uploadItems, not opened for each item, so all
  // items use one login. The transfer's signal goes to it as well, so a cancelled task does not
  // keep it.
  const name = uploadTaskName(items);
  return startStorageTask(
    { page, name, type: 'sftp-upload', data: { credentialId, items }, logTitle: 'SFTP 上传任务' },
    (transfer) =>
      shareSftp(
        credentialId,
        (overSftp) =>
          uploadItems(items, transfer, ({ localPath, remotePath }, step) =>
            uploadFile(overSftp, localPath, remotePath, step),
          ),
        { signal: transfer.signal },
      ),
  );
}

/**
 * Binds the wording and the function first and leaves a handler of the shape that handleFrom
 * takes. For '下载' and /a/large the task is called '下载 large'.
 */
const startDownload =
  (action: string, download: typeof downloadFile | typeof downloadDir) =>
  (page: WebContents, args: unknown): string => {
    const { credentialId, ...given } = withAccount(args);
    const remotePath = validateRemotePath(given.remotePath, 'remotePath');
    const name = `${action} ${lastSegment(remotePath)}`;
    const data = { credentialId, remotePath };
    return startStorageTask(
      { page, name, type: 'sftp-download', data, logTitle: `SFTP ${action}任务` },
      (transfer) => download(credentialId, remotePath, transfer),
    );
  };

/** Only the server's failures are logged, not those of the checks. */
export function registerSftpIpc(): void {
  // Of these four, the listing alone is tied to its page and ends when the page goes elsewhere. It
  // therefore needs handleFrom below, where the others do with handle.
  const list = logged('SFTP 列表', '', whilePageWaits(listDir));
  const preview = logged('SFTP 预览', '', previewFile);
  const create = logged('SFTP 创建文件夹', '', createDir);
  const rename = logged('SFTP 重命名', '', renameItem);

  handleFrom(sftp.sftpList, (page, args) => {
    const { credentialId, path } = withAccount(args);
    return list(page, credentialId, validateRemotePath(path, 'path'));
  });
  handle(sftp.sftpPreview, (args) => {
    const { credentialId, remotePath } = withAccount(args);
    return preview(credentialId, validateRemotePath(remotePath, 'remotePath'));
  });
  handle(sftp.sftpMkdir, (args) => {
    const { credentialId, path } = withAccount(args);
    return create(credentialId, validateRemotePath(path, 'path'));
  });
  handle(sftp.sftpRename, (args) => {
    const { credentialId, oldPath, newPath } = withAccount(args);
    return rename(
      credentialId,
      validateRemotePath(oldPath, 'oldPath'),
      validateRemotePath(newPath, 'newPath'),
    );
  });
  handleFrom(sftp.sftpDelete, startDeletion);
  handleFrom(sftp.sftpUpload, startUpload);
  handleFrom(sftp.sftpDownload, startDownload('下载', downloadFile));
  handleFrom(sftp.sftpDownloadDir, startDownload('下载文件夹', downloadDir));
  registerLocalFileIpc(
    { selectFiles: sftp.sftpSelectFiles, selectFolder: sftp.sftpSelectFolder, statFile: sftp.sftpStatFile },
    'SFTP',
  );
}
