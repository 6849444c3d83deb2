/*
 * Downloads one object or a whole folder from a bucket to local files. A folder is first listed
 * completely, level by level, then its keys are turned into relative paths, and only then is any
 * object opened. The work stays inside the withBucket callback, so the client is not swept while a
 * body is still being read.
 */
import type { Readable } from 'node:stream';
import { lastSegment } from '../storage/names';
import { pipeToFile, saveDownload, type Saved, type Transfer } from '../task/transfer';
import { checkDownloadCount, keepsPlace, saveTree, type LeftOut } from '../task/tree';
import { withBucket, type Bucket } from './client';
import { folderPrefix, listPages } from './listing';

async function openObject({ client, Bucket }: Bucket, Key: string, abortSignal: AbortSignal) {
  // An answer without a length is taken as size 0.
  const { Body, ContentLength = 0 } = await client.getObject({ Bucket, Key }, { abortSignal });
  return { body: Body as Readable, size: ContentLength };
}

/** Returns the saved file's path. */
export function downloadFile(credentialId: number, key: string, transfer: Transfer): Promise<string> {
  transfer.addLog('正在获取文件信息...');
  return withBucket(credentialId, async (bucket) => {
    const { body, size } = await openObject(bucket, key, transfer.signal);
    return saveDownload(body, lastSegment(key), size, transfer);
  });
}

/** Every object under a prefix but the folders' markers. */
async function listAllObjects(bucket: Bucket, prefix: string, signal: AbortSignal) {
  const objects: { key: string; size: number }[] = [];

  async function scan(Prefix: string): Promise<void> {
    // The delimiter makes a listing stop at the next slash: deeper names come as CommonPrefixes,
    // and each of these is scanned in turn.
    for await (const page of listPages(bucket, { Prefix, Delimiter: '/' }, signal)) {
      for (const { Key, Size = 0 } of page.Contents ?? [])
        if (Key && !Key.endsWith('/')) objects.push({ key: Key, size: Size });
      // Counted after each page, so an oversized folder fails before all of it has been listed.
      checkDownloadCount(objects.length);
      for (const folder of page.CommonPrefixes ?? []) if (folder.Prefix) await scan(folder.Prefix);
    }
  }

  await scan(prefix);
  return objects;
}

export const downloadDir = (credentialId: number, prefix: string, transfer: Transfer): Promise<Saved> =>
  withBucket(credentialId, async (bucket) => {
    const { signal, addLog } = transfer;
    const folder = folderPrefix(prefix);
    addLog('正在扫描文件列表...');
    const leftOut: LeftOut[] = [];
    // Under 'd/', the key 'd/a/b' becomes 'a/b', while one such as 'd/../evil' is dropped and
    // noted in leftOut.
    const files = (await listAllObjects(bucket, folder, signal))
      .map((object) => ({ ...object, relativePath: object.key.slice(folder.length) }))
      .filter(({ key, relativePath }) => keepsPlace(relativePath, key, leftOut));
    // A folder whose names were all left out is not empty, and goes on to saveTree.
    if (!files.length && !leftOut.length) throw new Error('文件夹为空');
    return saveTree({ name: lastSegment(prefix), files, leftOut }, transfer, async ({ key }, savePath) => {
      const { body, size } = await openObject(bucket, key, signal);
      await pipeToFile(body, savePath, size, signal);
    });
  });
