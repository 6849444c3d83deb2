/*
 * Answers upload requests as an object store would, with everything held in memory. A request
 * first has to match the bucket's path, then the credentials, and then its query decides: without
 * one the body is a whole object, with one it is a step of a sliced upload. Slices gather under
 * their upload id until the completing request joins them, so an unfinished upload leaves nothing
 * in `objects`.
 */
import { createHash, randomUUID } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { Fault } from '../fleet/faults';

export const BUCKET = { Bucket: 'pages-upload-1250000000', Region: 'ap-guangzhou' };
export const TEMPORARY_KEYS = {
  TmpSecretId: 'AKIDtemporary',
  TmpSecretKey: 'temporary-secret',
  Token: 'session-token',
};

const PREFIX = `/${BUCKET.Bucket}/${BUCKET.Region}/`;

export interface Reply {
  status?: number;
  headers?: Record<string, string>;
  body?: string;
}

/**
 * Values go in unescaped, so they must hold no markup of their own.
 */
const xml = (root: string, members: Record<string, string>) =>
  `<${root}>${Object.entries(members)
    .map(([name, value]) => `<${name}>${value}</${name}>`)
    .join('')}</${root}>`;
const refusal = (status: number, Code: string, Message: string): Reply => ({
  status,
  body: xml('Error', { Code, Message }),
});
const stored = (bytes: Buffer): Reply => ({
  headers: { etag: `"${createHash('md5').update(bytes).digest('hex')}"` },
});

/** As much of a COS bucket as an upload needs, whole or in slices. */
export function createBucket() {
  const objects = new Map<string, Buffer>();
  const slices = new Map<string, Map<string, Buffer>>();

  // Cuts by length and does not check the prefix, then decodes the rest:
  // `/pages-upload-1250000000/ap-guangzhou/upload/a%20b.html` gives `upload/a b.html`.
  const keyOf = ({ pathname }: URL) => decodeURIComponent(pathname.slice(PREFIX.length));

  function uploadInSlices(method: string, url: URL, body: Buffer): Reply {
    const { searchParams } = url;
    // An empty list that claims to be complete, so a client finds no earlier upload to resume.
    if (method === 'GET') return { body: xml('ListMultipartUploadsResult', { IsTruncated: 'false' }) };
    if (searchParams.has('uploads')) {
      const UploadId = randomUUID();
      slices.set(UploadId, new Map());
      return { body: xml('InitiateMultipartUploadResult', { UploadId }) };
    }
    const received = slices.get(searchParams.get('uploadId')!);
    if (!received) return refusal(404, 'NoSuchUpload', 'The specified upload does not exist.');
    if (method === 'PUT') {
      received.set(searchParams.get('partNumber')!, body);
      return stored(body);
    }
    // The list in the body sets the order, not the arrival: slices received as 2, 1 and listed as
    // 1, 2 are joined as 1, 2. Each listed number must have arrived, or `Buffer.concat` throws.
    const numbers = [...body.toString().matchAll(/<PartNumber>(\d+)/g)];
    objects.set(keyOf(url), Buffer.concat(numbers.map(([, number]) => received.get(number!)!)));
    return { body: xml('CompleteMultipartUploadResult', { ETag: 'complete' }) };
  }

  return {
    objects,
    keyOf,
    reply({ method, headers }: IncomingMessage, url: URL, body: Buffer, fault: Fault): Reply {
      if (!url.pathname.startsWith(PREFIX)) return refusal(404, 'NoSuchBucket', 'The bucket does not exist.');
      const isAdmitted =
        headers.authorization?.includes(`q-ak=${TEMPORARY_KEYS.TmpSecretId}&`) &&
        headers['x-cos-security-token'] === TEMPORARY_KEYS.Token;
      if (!isAdmitted || fault.refuse) return refusal(403, 'AccessDenied', fault.refuse ?? 'Access Denied.');
      if (url.search) return uploadInSlices(method!, url, body);
      objects.set(keyOf(url), body);
      // A reply without a body could not be cut.
      return { ...stored(body), ...(fault.cut && { body: 'cut' }) };
    },
  };
}
