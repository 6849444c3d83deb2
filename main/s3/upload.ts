import { stat } from 'node:fs/promises';
import { basename } from 'node:path';
import { bodyOf, withLocalFile, type LocalFile } from '../storage/local-files';
import { getMimeType } from '../storage/names';
import { scanDir } from '../storage/scan';
import { logUploadStart } from '../storage/tasks';
import type { OnProgress } from '../task/manager';
import type { Transfer } from '../task/transfer';
import { logTree, moveFiles } from '../task/tree';
import { generateKey } from './browse';
import { withBucket, type Bucket } from './client';

const MEGABYTE = 1024 * 1024;
const HIGHEST_ESTIMATE = 97;

async function putFile({ client, Bucket }: Bucket, Key: string, file: LocalFile, signal: AbortSignal) {
  signal.throwIfAborted();
  const Body = bodyOf(file);
  // The client does not watch the body: it would wait for the missing bytes for ever.
  const request = new AbortController();
  const stop = () => request.abort();
  Body.on('error', stop);
  signal.addEventListener('abort', stop);
  try {
    await client.putObject(
      { Bucket, Key, Body, ContentLength: file.size, ContentType: getMimeType(Key) },
      { abortSignal: request.signal },
    );
  } catch (error) {
    // A server that refuses early would be left waiting for the rest.
    stop();
    throw Body.errored ?? error;
  } finally {
    signal.removeEventListener('abort', stop);
    Body.destroy();
  }
}

/** The storage says nothing until it has all, so progress is told as if a megabyte took a second. */
async function withEstimate(size: number, onProgress: OnProgress, upload: () => Promise<void>) {
  const estimatedSec = Math.max(1, Math.ceil(size / MEGABYTE));
  const began = performance.now();
  const elapsed = () => (performance.now() - began) / 1000;
  const timer = setInterval(() => {
    const progress = Math.min(HIGHEST_ESTIMATE, Math.round((elapsed() * 100) / estimatedSec));
    onProgress(progress, `预计还需 ${Math.max(0, Math.ceil(estimatedSec - elapsed()))}s`);
  }, 1000);
  await upload().finally(() => clearInterval(timer));
  const seconds = elapsed();
  const figures = ` · ${(size / MEGABYTE / seconds).toFixed(1)} MB/s · 耗时 ${seconds.toFixed(1)}s`;
  onProgress(100, `上传完成${size ? figures : ''}`);
}

async function uploadDir(credentialId: number, localPath: string, prefix: string, transfer: Transfer) {
  const { signal, addLog } = transfer;
  const { name, files } = await scanDir(localPath, { followLinks: false, signal });
  logTree('上传', { name, files }, addLog);
  if (!files.length) return;
  await withBucket(credentialId, (bucket) =>
    moveFiles('上传', files, transfer, ({ path, relativePath }) => {
      const key = generateKey(prefix, `${name}/${relativePath}`);
      return withLocalFile(path, (file) => putFile(bucket, key, file, signal));
    }),
  );
}

/** Stores a file, or a folder with its regular files, under its own name below the prefix. */
export async function uploadFile(
  credentialId: number,
  localPath: string,
  prefix: string,
  transfer: Transfer,
) {
  const stats = await stat(localPath);
  if (stats.isDirectory()) return uploadDir(credentialId, localPath, prefix, transfer);
  const { signal, onProgress, addLog } = transfer;
  const key = generateKey(prefix, basename(localPath));
  logUploadStart(localPath, stats.size, addLog);
  addLog('上传中，进度仅参考');
  await withLocalFile(localPath, (file) =>
    withBucket(credentialId, (bucket) =>
      withEstimate(file.size, onProgress, () => putFile(bucket, key, file, signal)),
    ),
  );
}
