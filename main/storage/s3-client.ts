import type { S3 } from '@aws-sdk/client-s3';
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

export interface StorageOptions {
  /** Fails a request once nothing has moved for so many milliseconds. */
  idleLimit?: number;
}

/** A client that offers every operation as a method; `destroy` it after use. The library loads with the first one. */
export async function createS3Client(config: S3Config, { idleLimit }: StorageOptions = {}): Promise<S3> {
  const { S3 } = await import('@aws-sdk/client-s3');
  return new S3({
    endpoint: config.endpoint,
    region: config.region,
    forcePathStyle: config.forcePathStyle,
    credentials: { accessKeyId: config.accessKeyId, secretAccessKey: config.secretAccessKey },
    // Storage that doesn't know the client's own checksums would keep them as a part of the file.
    requestChecksumCalculation: 'WHEN_REQUIRED',
    responseChecksumValidation: 'WHEN_REQUIRED',
    ...(idleLimit && { requestHandler: agentsWithIdleLimit(idleLimit, { keepAlive: true }) }),
  });
}
