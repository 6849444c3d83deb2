/*
 * Deletes objects either by prefix, in batches that follow the pages of a listing, or by key, one
 * request each. Both ways run inside withBucket, so the client stays in use until the last
 * request, and both return the same counts. Refused keys of a batch are logged and counted while
 * the work goes on, and the task fails only at its end.
 */
import { createHash } from 'node:crypto';
import type { DeleteObjectsCommand } from '@aws-sdk/client-s3';
import type { Transfer } from '../task/transfer';
import { withBucket, type Bucket } from './client';
import { folderPrefix, listPages } from './listing';

/** The client sends newer checksums only. Some storages refuse these, and many a request without this one. */
function addContentMd5Middleware(command: DeleteObjectsCommand): DeleteObjectsCommand {
  // The build step runs once the body is serialized and before the request is signed. Low priority
  // puts this behind the step's other handlers, so the headers they set are there to remove.
  command.middlewareStack.add(
    (next) => (args) => {
      const { body, headers } = args.request as {
        body: string | Uint8Array;
        headers: Record<string, string>;
      };
      for (const name of Object.keys(headers))
        if (/^x-amz-(sdk-)?checksum-/i.test(name)) delete headers[name];
      headers['content-md5'] = createHash('md5').update(body).digest('base64');
      return next(args);
    },
    { step: 'build', priority: 'low' },
  );
  return command;
}

async function deletePrefix(bucket: Bucket, prefix: string, { signal, onProgress, addLog }: Transfer) {
  const { DeleteObjectsCommand } = await import('@aws-sdk/client-s3');
  let deleted = 0;
  let failed = 0;
  for await (const { Contents } of listPages(bucket, { Prefix: folderPrefix(prefix) }, signal)) {
    if (!Contents?.length) continue;
    // A page was asked for with at most 1000 keys, which is also the limit of one such request.
    const command = new DeleteObjectsCommand({
      Bucket: bucket.Bucket,
      Delete: { Objects: Contents.map(({ Key }) => ({ Key })), Quiet: false },
    });
    const reply = await bucket.client.send(addContentMd5Middleware(command), { abortSignal: signal });
    const { Deleted = [], Errors = [] } = reply;
    deleted += Deleted.length;
    // Refused keys arrive within a successful reply, so send does not throw for them.
    failed += Errors.length;
    for (const { Key, Code } of Errors) addLog(`删除失败: ${Key} (${Code})`);
    onProgress(-1, `已删除 ${deleted} 个文件`);
  }
  return { deleted, failed };
}

async function deleteKeys({ client, Bucket }: Bucket, keys: string[], { signal, addLog }: Transfer) {
  for (const Key of keys) {
    signal.throwIfAborted();
    addLog(`正在删除: ${Key}`);
    await client.deleteObject({ Bucket, Key }, { abortSignal: signal });
  }
  // A refusal throws out of the loop, so on reaching this line every key has been accepted.
  return { deleted: keys.length, failed: 0 };
}

/** Deletes everything under the prefix, or without one the keys. */
export async function deleteObjects(
  credentialId: number,
  keys: string[],
  prefix: string | null,
  transfer: Transfer,
): Promise<void> {
  if (prefix) transfer.addLog(`正在删除文件夹: ${prefix}`);
  const { deleted, failed } = await withBucket(credentialId, (bucket) =>
    prefix ? deletePrefix(bucket, prefix, transfer) : deleteKeys(bucket, keys, transfer),
  );
  transfer.addLog(`共删除 ${deleted} 个文件`);
  if (failed) throw new Error(`${failed} 个文件删除失败`);
}
