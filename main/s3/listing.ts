import type { ListObjectsV2CommandInput } from '@aws-sdk/client-s3';
import type { Bucket } from './client';

const SCAN_MAX_KEYS = 1000;

/** Every page of a listing, each asked for when the one before has been dealt with. */
export async function* listPages(
  { client, Bucket }: Bucket,
  query: Pick<ListObjectsV2CommandInput, 'Prefix' | 'Delimiter'>,
  abortSignal: AbortSignal,
) {
  let ContinuationToken: string | undefined;
  do {
    abortSignal.throwIfAborted();
    const page = await client.listObjectsV2(
      { Bucket, ...query, MaxKeys: SCAN_MAX_KEYS, ContinuationToken },
      { abortSignal },
    );
    yield page;
    ContinuationToken = page.NextContinuationToken;
  } while (ContinuationToken);
}

/** With its slash, a folder's prefix does not take in the folders whose names merely begin alike. */
export const folderPrefix = (prefix: string) => (prefix.endsWith('/') ? prefix : `${prefix}/`);
