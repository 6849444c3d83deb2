import type { ListObjectsCommandOutput, ListObjectsV2CommandInput } from '@aws-sdk/client-s3';
import type { Bucket } from './client';

const SCAN_MAX_KEYS = 1000;
/** Begins the tokens that stand for a marker. */
const MARKER = 'marker:';

type Query = Pick<ListObjectsV2CommandInput, 'Prefix' | 'Delimiter' | 'MaxKeys'>;

/** Storages order names by their bytes. */
const lastName = ({ Contents, CommonPrefixes }: ListObjectsCommandOutput) =>
  [Contents?.at(-1)?.Key ?? '', CommonPrefixes?.at(-1)?.Prefix ?? '']
    .sort((a, b) => Buffer.compare(Buffer.from(a), Buffer.from(b)))
    .at(-1);

async function pageByToken({ client, Bucket }: Bucket, query: Query, token?: string, signal?: AbortSignal) {
  const request = { Bucket, ...query, ContinuationToken: token };
  const page = await client.listObjectsV2(request, { abortSignal: signal });
  return { ...page, nextToken: page.NextContinuationToken };
}

async function pageByMarker({ client, Bucket }: Bucket, query: Query, token = '', signal?: AbortSignal) {
  const request = { Bucket, ...query, Marker: token.slice(MARKER.length) };
  const page = await client.listObjects(request, { abortSignal: signal });
  const marker = page.IsTruncated && (page.NextMarker || lastName(page));
  return { ...page, nextToken: marker ? MARKER + marker : undefined };
}

/** One page of a listing, with the token that asks for the next. */
export async function listPage(bucket: Bucket, query: Query, token?: string, signal?: AbortSignal) {
  const goesByMarker = token?.startsWith(MARKER);
  let page = await (goesByMarker ? pageByMarker : pageByToken)(bucket, query, token, signal);
  // Some storages take the newer request for the older one, which knows markers only.
  if (!token && page.IsTruncated && !page.nextToken)
    page = await pageByMarker(bucket, query, undefined, signal);
  if (page.nextToken ? page.nextToken === token : page.IsTruncated)
    throw new Error('存储服务没有给出后面的文件，列表不完整');
  return page;
}

/** Every page of a listing, each asked for when the one before has been dealt with. */
export async function* listPages(bucket: Bucket, query: Omit<Query, 'MaxKeys'>, signal: AbortSignal) {
  let token: string | undefined;
  do {
    signal.throwIfAborted();
    const page = await listPage(bucket, { ...query, MaxKeys: SCAN_MAX_KEYS }, token, signal);
    yield page;
    token = page.nextToken;
  } while (token);
}

/** With its slash, a folder's prefix does not take in the folders whose names merely begin alike. */
export const folderPrefix = (prefix: string) => (prefix.endsWith('/') ? prefix : `${prefix}/`);
