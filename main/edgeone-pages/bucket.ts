import { globalAgent } from 'node:https';
import type COS from 'cos-nodejs-sdk-v5';
import { dataPath } from '../core/files';
import { outsideReason } from '../core/reason';
import { settings } from '../core/settings';
import { sizesOf } from '../storage/scan';

const FILES_AT_ONCE = 8;
const SLICE_SIZE = 1024 * 1024;
const SILENCE_LIMIT_MS = 60_000;

/** Where one deployment's files go, with the temporary keys that admit them. */
export interface PagesUploadTarget {
  Bucket: string;
  Region: string;
  TargetPath: string;
  Credentials: { TmpSecretId: string; TmpSecretKey: string; Token: string };
}

export interface LocalObject {
  path: string;
  key: string;
  /** In slices, however small it is. */
  sliced?: boolean;
}

async function createCosClient({ Credentials }: PagesUploadTarget): Promise<COS> {
  const { default: CosClient } = await import('cos-nodejs-sdk-v5');
  const client = new CosClient({
    SecretId: Credentials.TmpSecretId,
    SecretKey: Credentials.TmpSecretKey,
    SecurityToken: Credentials.Token,
    Domain: settings.cosBucketUrl,
    ConfCwd: dataPath(),
    Timeout: SILENCE_LIMIT_MS,
    FileParallelLimit: FILES_AT_ONCE,
    SliceSize: SLICE_SIZE,
    // The client keeps this many finished uploads, and copies their list at every event.
    UploadQueueSize: FILES_AT_ONCE,
  });
  // Left alone, the client would follow `https_proxy`, which no other request of the console does.
  client.on('before-send', (options: object) => Object.assign(options, { agent: globalAgent, proxy: false }));
  return client;
}

/** The client's errors are plain objects. A refusal stays in the bucket's words. */
function explained({ code, message, statusCode = 0 }: NonNullable<COS.CosError>): Error {
  if (statusCode >= 300) return new Error(message || code);
  const reason = outsideReason({ code: code === 'ESOCKETTIMEDOUT' ? 'ETIMEDOUT' : code, message });
  return new Error(`上传失败: ${reason}`);
}

function uploadObject(
  client: COS,
  { Bucket, Region }: PagesUploadTarget,
  { path, key, sliced }: LocalObject,
  signal: AbortSignal,
  onSent: (bytes: number) => void,
): Promise<void> {
  return new Promise((resolve, reject) => {
    let uploadId = '';
    function cancel() {
      client.cancelTask(uploadId);
      // The client never calls back for a cancelled upload.
      reject(signal.reason);
    }
    signal.addEventListener('abort', cancel);

    const parameters: COS.SliceUploadFileParams = {
      Bucket,
      Region,
      Key: key,
      FilePath: path,
      // Until it starts, the client ignores the cancellation of an upload; while it starts, it would throw.
      onTaskStart({ id }) {
        uploadId = id;
        if (signal.aborted) queueMicrotask(cancel);
      },
      // The client counts the bytes of the connection, which are not quite those of the file.
      onProgress: ({ loaded, total }) => onSent(Math.min(loaded, total)),
    };
    function finish(error: COS.CosError) {
      signal.removeEventListener('abort', cancel);
      if (error) reject(explained(error));
      else resolve();
    }
    if (sliced) client.sliceUploadFile(parameters, finish);
    else client.uploadFile(parameters, finish);
  });
}

/**
 * Uploads a few files at a time; the first failure stops the rest. `onFraction` gets the share of the bytes sent.
 * The client's own batch would resolve although files were refused, and open all small files at once.
 */
export async function uploadObjects(
  target: PagesUploadTarget,
  objects: LocalObject[],
  cancelled: AbortSignal,
  onFraction: (fraction: number) => void,
): Promise<void> {
  const client = await createCosClient(target);
  const failed = new AbortController();
  const signal = AbortSignal.any([cancelled, failed.signal]);
  let totalBytes = 0;
  let sentBytes = 0;

  function report(): void {
    if (totalBytes) onFraction(Math.min(1, sentBytes / totalBytes));
  }

  /** Beside the uploads, which need not wait for it. */
  async function measure(): Promise<void> {
    totalBytes = (await sizesOf(objects, signal)).reduce((sum, size) => sum + size, 0);
    report();
  }

  const waiting = objects.values();
  async function uploadWaiting(): Promise<void> {
    for (const object of waiting) {
      signal.throwIfAborted();
      let counted = 0;
      await uploadObject(client, target, object, signal, (sent) => {
        if (sent <= counted) return;
        sentBytes += sent - counted;
        counted = sent;
        report();
      });
    }
  }

  const jobs = [measure(), ...Array.from({ length: FILES_AT_ONCE }, uploadWaiting)];
  await Promise.all(jobs.map((job) => job.catch((error) => failed.abort(error))));
  signal.throwIfAborted();
}
