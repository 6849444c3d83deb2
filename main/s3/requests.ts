/*
 * Turns the S3 requests of a page into calls of the storage code. Listing, creating a folder,
 * presigning and previewing are answered directly, while uploads, downloads and deletions are
 * handed to startStorageTask as jobs. Each handler first splits the account from the other
 * arguments and checks what it goes on to use, so a bad request fails before anything is started.
 */
import type { WebContents } from 'electron';
import { s3 } from '@bridge/s3';
import { handle, handleFrom, logged } from '../core/ipc';
import { whilePageWaits } from '../core/page-end';
import { validateItems, validateRemotePath, withAccount } from '../storage/checks';
import { registerLocalFileIpc } from '../storage/local-files';
import { lastSegment } from '../storage/names';
import { startStorageTask, uploadItems, uploadTaskName } from '../storage/tasks';
import { createFolder, listObjects, presignGet, previewObject } from './browse';
import {
  optionalPrefix,
  validateContinuationToken,
  validateDeletion,
  validateExpiresIn,
  validateNewFolder,
} from './checks';
import { deleteObjects } from './delete';
import { downloadDir, downloadFile } from './download';
import { uploadFile } from './upload';

/**
 * Runs one task for all items. uploadItems calls back with an item and its own step, and
 * uploadFile puts each under the same prefix.
 */
function startUpload(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const items = validateItems(given.items, '文件/文件夹');
  // A missing or null prefix becomes the empty string; anything else is turned into text.
  const prefix = String(given.prefix ?? '');
  const data = { credentialId, items, prefix };
  return startStorageTask(
    { page, name: uploadTaskName(items), type: 's3-upload', data, logTitle: 'S3 上传任务' },
    (transfer) =>
      uploadItems(items, transfer, ({ localPath }, step) =>
        uploadFile(credentialId, localPath, prefix, step),
      ),
  );
}

function startDownload(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const key = validateRemotePath(given.key, 'key');
  // An empty file name falls back to the key just like a missing one, hence || and not ??. It only
  // names the task: downloadFile is given the key.
  const name = String(given.filename || lastSegment(key));
  return startStorageTask(
    { page, name, type: 's3-download', data: { credentialId, key }, logTitle: 'S3 下载任务' },
    (transfer) => downloadFile(credentialId, key, transfer),
  );
}

/**
 * Shares the type 's3-download' with single files; the data tell them apart, by a prefix in place
 * of a key.
 */
function startFolderDownload(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const prefix = validateRemotePath(given.prefix, 'prefix');
  const name = `下载文件夹 ${lastSegment(prefix)}`;
  return startStorageTask(
    { page, name, type: 's3-download', data: { credentialId, prefix }, logTitle: 'S3 下载文件夹任务' },
    (transfer) => downloadDir(credentialId, prefix, transfer),
  );
}

function startDeletion(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const { keys, prefix } = validateDeletion(given);
  // A prefix takes precedence in the name. Without one, three keys give "删除 3 个文件".
  const name = `删除 ${prefix ?? `${keys.length} 个文件`}`;
  return startStorageTask(
    { page, name, type: 's3-delete', data: { credentialId, keys, prefix }, logTitle: 'S3 删除任务' },
    (transfer) => deleteObjects(credentialId, keys, prefix, transfer),
  );
}

/** Only the storage's failures are logged, not those of the checks. */
export function registerS3Ipc(): void {
  // Wrapped once here, with the checks left to the handlers below, so that an error thrown by a
  // check never passes through logged.
  const list = logged('S3 列表', '', whilePageWaits(listObjects));
  const create = logged('S3 创建文件夹', '', createFolder);
  const presign = logged('S3 预签名', '', presignGet);
  const preview = logged('S3 预览', '', previewObject);

  // Needs handleFrom because the wrapped list takes the waiting page as its first argument.
  handleFrom(s3.s3List, (page, args) => {
    const { credentialId, prefix, continuationToken } = withAccount(args);
    return list(page, credentialId, optionalPrefix(prefix), validateContinuationToken(continuationToken));
  });
  handle(s3.s3CreateFolder, (args) => {
    const { credentialId, ...given } = withAccount(args);
    const { prefix, name } = validateNewFolder(given);
    return create(credentialId, prefix, name);
  });
  handle(s3.s3Presign, (args) => {
    const { credentialId, key, expiresIn } = withAccount(args);
    return presign(credentialId, validateRemotePath(key, 'key'), validateExpiresIn(expiresIn));
  });
  handle(s3.s3Preview, (args) => {
    const { credentialId, key } = withAccount(args);
    return preview(credentialId, validateRemotePath(key, 'key'));
  });
  handleFrom(s3.s3Upload, startUpload);
  handleFrom(s3.s3Download, startDownload);
  handleFrom(s3.s3DownloadDir, startFolderDownload);
  handleFrom(s3.s3Delete, startDeletion);
  registerLocalFileIpc(
    { selectFiles: s3.s3SelectFiles, selectFolder: s3.s3SelectFolder, statFile: s3.s3StatFile },
    'S3',
  );
}
