/*
 * Connects the WebDAV channels to the code that browses and transfers. The handlers defined here
 * take the account from the arguments, then check and normalize the rest before anything is asked
 * of the server. Listing, making a folder and renaming answer with their result, while uploads,
 * downloads and deletions start a storage task and return a string at once, with the work going on
 * in the callback.
 */
import type { WebContents } from 'electron';
import { webdav } from '@bridge/webdav';
import { handle, handleFrom, logged } from '../core/ipc';
import { whilePageWaits } from '../core/page-end';
import { validateItems, validateName, withAccount } from '../storage/checks';
import { registerLocalFileIpc } from '../storage/local-files';
import { lastSegment } from '../storage/names';
import { startStorageTask, uploadItems, uploadTaskName } from '../storage/tasks';
import { createDirectory, listDir, renameEntry } from './browse';
import { isRoot, normalizeDirPath, normalizeFilePath } from './paths';
import { deleteEntry, downloadFile, uploadFile } from './transfers';

function startUpload(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const items = validateItems(given.items, '文件');
  // A missing path means the root here, while downloads, deletions and renames refuse one.
  const path = normalizeDirPath(given.path);
  const data = { credentialId, items, path };
  return startStorageTask(
    { page, name: uploadTaskName(items), type: 'webdav-upload', data, logTitle: 'WebDAV 上传任务' },
    (transfer) =>
      uploadItems(items, transfer, ({ localPath }, step) => uploadFile(credentialId, localPath, path, step)),
  );
}

function startDownload(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const path = normalizeFilePath(given.path);
  const name = lastSegment(path);
  return startStorageTask(
    { page, name, type: 'webdav-download', data: { credentialId, path }, logTitle: 'WebDAV 下载任务' },
    (transfer) => downloadFile(credentialId, path, transfer),
  );
}

function startDeletion(page: WebContents, args: unknown): string {
  const { credentialId, ...given } = withAccount(args);
  const path = normalizeFilePath(given.path);
  // Checked after normalizing: ".//." has become "/.//.", whose names are all empty or ".", so it
  // counts as the root too.
  if (isRoot(path)) throw new Error('不能删除根目录');
  const name = `删除 ${lastSegment(path)}`;
  return startStorageTask(
    { page, name, type: 'webdav-delete', data: { credentialId, path }, logTitle: 'WebDAV 删除任务' },
    (transfer) => deleteEntry(credentialId, path, transfer),
  );
}

/** Only the server's failures are logged, not those of the checks. */
export function registerWebdavIpc(): void {
  // The logging wraps only the inner calls, and the handlers below check their arguments before
  // making them. Of the three, only the listing is tied to its page and ends when that closes.
  const list = logged('WebDAV 列表', '', whilePageWaits(listDir));
  const create = logged('WebDAV 创建文件夹', '', createDirectory);
  const rename = logged('WebDAV 重命名', '', renameEntry);

  handleFrom(webdav.webdavList, (page, args) => {
    const { credentialId, path } = withAccount(args);
    return list(page, credentialId, normalizeDirPath(path));
  });
  handle(webdav.webdavMkdir, (args) => {
    const { credentialId, path, folderName } = withAccount(args);
    const name = validateName(folderName, 'folderName');
    return create(credentialId, normalizeDirPath(path), name);
  });
  handleFrom(webdav.webdavUpload, startUpload);
  handleFrom(webdav.webdavDownload, startDownload);
  handleFrom(webdav.webdavDelete, startDeletion);
  handle(webdav.webdavRename, (args) => {
    const { credentialId, path, newName } = withAccount(args);
    // The path is checked before the name, so when both are wrong the error is about the path.
    return rename(credentialId, normalizeFilePath(path), validateName(newName, 'newName'));
  });
  registerLocalFileIpc(
    {
      selectFiles: webdav.webdavSelectFiles,
      selectFolder: webdav.webdavSelectFolder,
      statFile: webdav.webdavStatFile,
    },
    'WebDAV',
  );
}
