import { posix } from 'node:path';
import type { Readable } from 'node:stream';
import type { S3ListPage, S3PresignResult, S3PreviewResult } from '@bridge/s3';
import { PAGE_IDLE_LIMIT } from '../storage/idle-limit';
import { getMimeType, withoutTrailingSlashes } from '../storage/names';
import { classifyFile, readPreview } from '../storage/preview';
import { withBucket, type Bucket } from './client';
import { listPage } from './listing';

const PAGE_SIZE = 20;
const DEFAULT_EXPIRES = 3600;

const forPage = <Result>(credentialId: number, work: (bucket: Bucket) => Promise<Result>) =>
  withBucket(credentialId, work, { idleLimit: PAGE_IDLE_LIMIT });

export function generateKey(prefix: string, name: string): string {
  const folder = withoutTrailingSlashes(prefix);
  return folder ? `${folder}/${name}` : name;
}

export const listObjects = (
  credentialId: number,
  prefix: string,
  continuationToken: string | undefined,
  signal: AbortSignal,
) =>
  forPage(credentialId, async (bucket): Promise<S3ListPage> => {
    const query = { Prefix: prefix, Delimiter: '/', MaxKeys: PAGE_SIZE };
    const page = await listPage(bucket, query, continuationToken || undefined, signal);
    return {
      objects: (page.Contents ?? [])
        .filter(({ Key }) => Key !== prefix)
        .map(({ Key = '', Size = 0, LastModified, ETag = '' }) => ({
          key: Key,
          name: Key.slice(prefix.length),
          size: Size,
          lastModified: LastModified?.toISOString() ?? null,
          etag: ETag,
        })),
      prefixes: (page.CommonPrefixes ?? []).map(({ Prefix = '' }) =>
        Prefix.slice(prefix.length).replace(/\/$/, ''),
      ),
      nextToken: page.nextToken ?? null,
      isTruncated: page.IsTruncated ?? false,
    };
  });

/** A folder is an empty object whose key ends in a slash. */
export const createFolder = (credentialId: number, prefix: string, name: string) =>
  forPage(credentialId, async ({ client, Bucket }) => {
    const key = `${generateKey(prefix, name)}/`;
    const { ETag = '' } = await client.putObject({ Bucket, Key: key, Body: Buffer.alloc(0) });
    return { key, etag: ETag };
  });

export const presignGet = (credentialId: number, key: string, expiresIn = DEFAULT_EXPIRES) =>
  forPage(credentialId, async ({ client, Bucket }): Promise<S3PresignResult> => {
    const { GetObjectCommand } = await import('@aws-sdk/client-s3');
    const { getSignedUrl } = await import('@aws-sdk/s3-request-presigner');
    const url = await getSignedUrl(client, new GetObjectCommand({ Bucket, Key: key }), { expiresIn });
    return { url, mimeType: getMimeType(key), fileName: posix.basename(key) };
  });

export async function previewObject(credentialId: number, key: string): Promise<S3PreviewResult> {
  const kind = classifyFile(key);
  return forPage(credentialId, async ({ client, Bucket }) => {
    const { Body, ContentLength = 0, ContentType } = await client.getObject({ Bucket, Key: key });
    const body = Body as Readable;
    const mimeType = ContentType || getMimeType(key);
    return readPreview(kind, { reportedSize: ContentLength, mimeType, body }).finally(() => body.destroy());
  });
}
