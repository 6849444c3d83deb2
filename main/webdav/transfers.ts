/*
 * Moves single files to and from a WebDAV server and deletes entries there, with progress and log
 * lines going through the transfer that the caller passes in. Each operation reads its
 * configuration by credential id and does its network work inside attempt, under a label of its
 * own. Uploads and deletions use openLongRequest with replyTo, a download uses plainStreamRequest,
 * and their status codes go through checkStatus. The transfer's signal is given to each request,
 * so one signal covers a lookup and the request after it.
 */
import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { bodyOf, withLocalFile, type LocalFile } from '../storage/local-files';
import { joinRemotePath, lastSegment } from '../storage/names';
import { logUploadStart } from '../storage/tasks';
import { loginHeaders, type WebdavConfig } from '../storage/webdav-client';
import { reportBytes, saveDownload, type Transfer } from '../task/transfer';
import { openLongRequest, plainStreamRequest, replyTo } from '../transport/outside';
import { statEntry } from './listing';
import { attempt, checkStatus, clientFor, entryUrl, MULTI_STATUS, readConfig, urlOf } from './server';

async function put(config: WebdavConfig, path: string, file: LocalFile, transfer: Transfer) {
  const { signal, onProgress } = transfer;
  const { size } = file;
  const request = openLongRequest(urlOf(config, path), {
    method: 'PUT',
    headers: { ...loginHeaders(config), 'Content-Type': 'application/octet-stream', 'Content-Length': size },
    signal,
  });
  const body = bodyOf(file);
  let sent = 0;
  // The running total is reported, not the piece: pieces of 65536 and 1000 bytes give 65536, then
  // 66536. The pipeline is attached in the same synchronous run, so the early listener costs it no
  // data.
  body.on('data', (piece: Buffer) => reportBytes(onProgress, '上传', (sent += piece.length), size));
  // A refusal comes while the body is still on its way.
  const accepted = replyTo(request, signal).then((reply) => checkStatus(reply.statusCode!));
  // Success needs both a good status and a body sent to its end. The first failure rejects at
  // once, and destroying the request then also stops a pipeline that is still writing.
  await Promise.all([accepted, pipeline(body, request)]).finally(() => request.destroy());
}

/** Replaces a file of the same name. */
export async function uploadFile(
  credentialId: number,
  localPath: string,
  remoteDir: string,
  transfer: Transfer,
) {
  const stats = await stat(localPath).catch((error: unknown) => {
    throw new Error('本地文件不存在或不可访问', { cause: error });
  });
  // A folder passes stat as well. Both checks come before the log line, so a bad path never logs a
  // start.
  if (!stats.isFile()) throw new Error('所选路径不是文件');
  const config = readConfig(credentialId);
  const name = basename(localPath);
  logUploadStart(localPath, stats.size, transfer.addLog);
  await attempt('上传', () =>
    withLocalFile(localPath, (file) => put(config, joinRemotePath(remoteDir, name), file, transfer)),
  );
  transfer.onProgress(100, '上传完成');
  transfer.addLog(`已上传: ${name}`);
}

/** Returns the saved file's path. */
export async function downloadFile(credentialId: number, path: string, transfer: Transfer): Promise<string> {
  const { signal, addLog } = transfer;
  const config = readConfig(credentialId);
  const client = await clientFor(config);
  addLog('正在获取文件信息...');
  const size = await attempt('获取文件信息', async () => {
    const entry = await statEntry(client, config, path, signal);
    if (entry.type !== 'file') throw new Error('该路径不是文件');
    // An entry without a size counts as 0.
    return entry.size || 0;
  });
  // The client's own stream has half the speed, and never ends when the connection breaks.
  return attempt('下载', async () => {
    const reply = await plainStreamRequest(urlOf(config, path), { signal, headers: loginHeaders(config) });
    try {
      // The status is checked before saving, so the body of an error reply never becomes the
      // downloaded file.
      checkStatus(reply.status);
      // Without the await, the finally block would destroy the stream while it is still being
      // saved.
      return await saveDownload(reply.stream, lastSegment(path), size, transfer);
    } finally {
      reply.stream.destroy();
    }
  });
}

/** Follows no redirect, which would delete something else. */
async function sendDelete(config: WebdavConfig, url: URL, signal: AbortSignal): Promise<number> {
  const request = openLongRequest(url, { method: 'DELETE', headers: loginHeaders(config), signal });
  // Only the status matters, so the rest of the reply is dropped; destroy returns the reply
  // itself, whose status can still be read.
  return (await replyTo(request.end(), signal)).destroy().statusCode!;
}

/** The server removes a folder with everything in it. */
export async function deleteEntry(credentialId: number, path: string, transfer: Transfer): Promise<void> {
  const config = readConfig(credentialId);
  const client = await clientFor(config);
  transfer.addLog(`正在删除: ${path}`);
  await attempt('删除', async () => {
    // The entry is looked up first because entryUrl builds the address from it.
    const entry = await statEntry(client, config, path, transfer.signal);
    const status = await sendDelete(config, entryUrl(config, path, entry), transfer.signal);
    // 207 lies in the success range, yet in reply to a DELETE it tells of members that could not
    // be removed. So it is tested before checkStatus.
    if (status === MULTI_STATUS) throw new Error('部分内容未能删除');
    checkStatus(status);
  });
  transfer.onProgress(100, '删除完成');
  transfer.addLog('删除完成');
}
