import type { S3 } from '@aws-sdk/client-s3';
import { textField } from '../core/checks';
import { translated } from '../core/reason';
import { openCredential } from '../credential/open';
import { createS3Client, type S3Config, type StorageOptions } from '../storage/s3-client';

const SUPPORTED_TYPES = ['s3'];
const IDLE_TIMEOUT = 30_000;

export interface Bucket {
  client: S3;
  /** The bucket's name, as every request calls it. */
  Bucket: string;
}

interface CachedClient {
  client: Promise<S3>;
  /** The operations that are running on it. */
  users: number;
  lastUsed: number;
}

/** By all that a client is made of: an edited credential gets a new one, while its transfers finish on the old. */
const clientCache = new Map<string, CachedClient>();
let sweeper: NodeJS.Timeout | undefined;

function sweep(): void {
  for (const [key, { client, users, lastUsed }] of clientCache) {
    if (users || Date.now() - lastUsed <= IDLE_TIMEOUT) continue;
    clientCache.delete(key);
    void client.then((client) => client.destroy());
  }
}

function readConfig(credentialId: number): S3Config {
  const { config } = openCredential(credentialId, SUPPORTED_TYPES);
  const required = (name: string) => textField(config[name], { missing: `缺少 ${name} 配置` });
  return {
    endpoint: required('endpoint'),
    region: textField(config.region) || 'auto',
    accessKeyId: required('accessKeyId'),
    secretAccessKey: required('secretAccessKey'),
    bucket: required('bucket'),
    forcePathStyle: Boolean(config.forcePathStyle),
  };
}

function getClient(credentialId: number, config: S3Config, options: StorageOptions): CachedClient {
  const key = JSON.stringify([credentialId, config, options]);
  let cached = clientCache.get(key);
  if (!cached) {
    cached = { client: createS3Client(config, options), users: 0, lastUsed: Date.now() };
    cached.client.catch(() => clientCache.delete(key));
    clientCache.set(key, cached);
    sweeper ??= setInterval(sweep, IDLE_TIMEOUT).unref();
  }
  return cached;
}

/** Lends the bucket of a credential as it is stored now. Its client is kept until the work has ended. */
export async function withBucket<Result>(
  credentialId: number,
  work: (bucket: Bucket) => Promise<Result>,
  options: StorageOptions = {},
): Promise<Result> {
  const config = readConfig(credentialId);
  const cached = getClient(credentialId, config, options);
  cached.users++;
  try {
    return await work({ client: await cached.client, Bucket: config.bucket });
  } catch (error) {
    // A failed connection gets its reason; the storage's own refusal stays as it is.
    throw translated(error);
  } finally {
    cached.users--;
    cached.lastUsed = Date.now();
  }
}
