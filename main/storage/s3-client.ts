import type { Readable } from 'node:stream';
import type { S3 } from '@aws-sdk/client-s3';
import { statusReason } from '../core/reason';
import { readWhole } from '../transport/exchange';
import { agentsWithIdleLimit } from './idle-limit';

/** What an S3 credential says of its storage. */
export interface S3Config {
  endpoint: string;
  region: string;
  accessKeyId: string;
  secretAccessKey: string;
  bucket: string;
  /** The bucket in the path instead of the host name. */
  forcePathStyle: boolean;
}

/** A listing of a thousand long names is far smaller. */
const LARGEST_ANSWER = 4 * 2 ** 20;

export interface StorageOptions {
  /** Fails a request once nothing has moved for so many milliseconds. */
  idleLimit?: number;
}

interface Answer {
  $metadata: { httpStatusCode?: number };
  ETag?: string;
}

const isListing = (answer: Answer) =>
  Object.entries(answer).some(([name, value]) => name !== '$metadata' && value !== undefined);

/** How a storage's success differs from that of a web server, which answers everything with 200 and a page. */
const IS_FROM_STORAGE: Record<string, (answer: Answer, contentType?: string) => boolean> = {
  ListObjectsCommand: isListing,
  ListObjectsV2Command: isListing,
  PutObjectCommand: ({ ETag }) => Boolean(ETag),
  DeleteObjectCommand: ({ $metadata }, contentType = '') =>
    $metadata.httpStatusCode !== 200 || !contentType.startsWith('text/html'),
};

function refuseWebPages(client: S3): S3 {
  client.middlewareStack.add(
    (next, { commandName = '' }) =>
      async (args) => {
        const result = await next(args);
        const { headers } = result.response as { headers: Record<string, string> };
        if (IS_FROM_STORAGE[commandName]?.(result.output, headers['content-type']) === false)
          throw new Error(statusReason(result.output.$metadata.httpStatusCode!));
        return result;
      },
    { step: 'initialize' },
  );
  return client;
}

/** A client that offers every operation as a method; `destroy` it after use. The library loads with the first one. */
export async function createS3Client(config: S3Config, { idleLimit }: StorageOptions = {}): Promise<S3> {
  const { S3 } = await import('@aws-sdk/client-s3');
  const client = new S3({
    endpoint: config.endpoint,
    region: config.region,
    forcePathStyle: config.forcePathStyle,
    credentials: { accessKeyId: config.accessKeyId, secretAccessKey: config.secretAccessKey },
    // Storage that doesn't know the client's own checksums would keep them as a part of the file.
    requestChecksumCalculation: 'WHEN_REQUIRED',
    responseChecksumValidation: 'WHEN_REQUIRED',
    ...(idleLimit && { requestHandler: agentsWithIdleLimit(idleLimit, { keepAlive: true }) }),
    // For every answer but an object's own bytes.
    streamCollector: (answer: Readable) => readWhole(answer, LARGEST_ANSWER),
  });
  return refuseWebPages(client);
}
