import type { Readable } from 'node:stream';
import { isObject, membersOf, textField } from '../core/checks';
import { outsideReason, statusOf, statusReason } from '../core/reason';
import { createS3Client, type S3Config } from '../storage/s3-client';
import { bodyOf, createWebdavClient, type WebdavConfig } from '../storage/webdav-client';
import { readWhole } from '../transport/exchange';
import type { StorageCredential } from './payload';

/** The one object through which a primary reaches its replicas, with the credential's settings as they are stored. */
export interface SyncCloudTarget extends StorageCredential {
  path: string;
}

type CheckedTarget = { path: string } & (
  { type: 's3'; config: S3Config } | { type: 'webdav'; config: WebdavConfig }
);

const IDLE_LIMIT = 60_000;
/** Holds the records of some ten thousand nodes. */
const LARGEST_OBJECT = 8 * 2 ** 20;
const PATH_MAX_LENGTH = 512;

export const isCloudPath = (path: string) =>
  path.length <= PATH_MAX_LENGTH && /^[A-Za-z0-9._/-]+$/.test(path);
export const BAD_CLOUD_PATH = `云端路径仅允许字母、数字与 . _ - / 字符，长度不超过 ${PATH_MAX_LENGTH}`;

function s3Config(config: Record<string, unknown>): S3Config {
  const { endpoint, region, accessKeyId, secretAccessKey, bucket, forcePathStyle } = config;
  const known = {
    endpoint: textField(endpoint),
    region: textField(region) || 'auto',
    accessKeyId: textField(accessKeyId),
    secretAccessKey: textField(secretAccessKey),
    bucket: textField(bucket),
    forcePathStyle: Boolean(forcePathStyle),
  };
  if (!known.endpoint || !known.accessKeyId || !known.secretAccessKey || !known.bucket)
    throw new Error('S3 凭证配置不完整（缺少 endpoint/accessKeyId/secretAccessKey/bucket）');
  return known;
}

function webdavConfig(config: Record<string, unknown>): WebdavConfig {
  const url = textField(config.url);
  const username = textField(config.username);
  const password = typeof config.password === 'string' ? config.password : '';
  if (!/^https?:\/\//i.test(url)) throw new Error('WebDAV url 必须以 http:// 或 https:// 开头');
  if (!username || !password) throw new Error('WebDAV 凭证配置不完整（缺少 username/password）');
  return { url, username, password };
}

export function normalizeCloudTarget(target: unknown): CheckedTarget {
  if (!isObject(target)) throw new Error('云端目标缺失');
  const { type, path: given, config } = target;
  const path = String(given ?? '').replace(/^\/+/, '');
  if (!isCloudPath(path)) throw new Error(BAD_CLOUD_PATH);
  if (type === 's3') return { type, path, config: s3Config(membersOf(config)) };
  if (type === 'webdav') return { type, path, config: webdavConfig(membersOf(config)) };
  throw new Error(`不支持的云端目标类型: ${String(type)}`);
}

/** One object, spoken to in the same way on every kind of storage. */
interface RemoteObject {
  put(data: Uint8Array): Promise<unknown>;
  get(): Promise<Uint8Array>;
  remove(): Promise<unknown>;
  /** Whether a failure means that the object is not there. */
  isMissing(error: unknown): boolean;
  close?(): void;
}

async function s3Object(config: S3Config, path: string): Promise<RemoteObject> {
  const client = await createS3Client(config, { idleLimit: IDLE_LIMIT });
  const object = { Bucket: config.bucket, Key: path };
  return {
    put: (data) =>
      client.putObject({
        ...object,
        Body: data,
        ContentLength: data.length,
        ContentType: 'application/octet-stream',
      }),
    get: async () => readWhole((await client.getObject(object)).Body as Readable, LARGEST_OBJECT),
    remove: () => client.deleteObject(object),
    isMissing: (error) =>
      statusOf(error) === 404 || ['NoSuchKey', 'NotFound'].includes((error as Error).name),
    close: () => client.destroy(),
  };
}

async function webdavObject(config: WebdavConfig, path: string): Promise<RemoteObject> {
  const client = await createWebdavClient(config, { idleLimit: IDLE_LIMIT });
  const file = `/${path}`;
  return {
    async put(data) {
      const folders = path.split('/').slice(0, -1);
      for (const depth of folders.keys()) {
        // A folder that is there answers with an error. Whether it serves, the file will show.
        await client.createDirectory(`/${folders.slice(0, depth + 1).join('/')}`).catch(() => {});
      }
      await client.putFileContents(file, data, { overwrite: true });
    },
    get: async () => readWhole(bodyOf(await client.customRequest(file, { method: 'GET' })), LARGEST_OBJECT),
    remove: () => client.deleteFile(file),
    // Some servers answer 409 where the folder is missing too.
    isMissing: (error) => [404, 409].includes(statusOf(error) ?? 0),
  };
}

async function withRemote<Result>(
  target: unknown,
  failed: string,
  work: (object: RemoteObject) => Promise<Result>,
): Promise<Result> {
  const { type, config, path } = normalizeCloudTarget(target);
  let object: RemoteObject | undefined;
  try {
    object = await (type === 's3' ? s3Object(config, path) : webdavObject(config, path));
    return await work(object);
  } catch (error) {
    throw new Error(`${failed}: ${outsideReason(error)}`, { cause: error });
  } finally {
    object?.close?.();
  }
}

const unlessMissing =
  ({ isMissing }: RemoteObject) =>
  (error: unknown): null => {
    if (isMissing(error)) return null;
    throw error;
  };

export async function putRemote(target: unknown, data: Uint8Array | string): Promise<true> {
  const bytes = typeof data === 'string' ? Buffer.from(data) : data;
  await withRemote(target, '上传云端失败', (object) => object.put(bytes));
  return true;
}

const isWebPage = (bytes: Uint8Array) =>
  /^\s*<(!doctype )?html/i.test(Buffer.from(bytes.subarray(0, 100)).toString());

/** Null when there is no such object. */
export function getRemote(target: unknown): Promise<Uint8Array | null> {
  return withRemote(target, '读取云端失败', async (object) => {
    const stored = await object.get().catch(unlessMissing(object));
    if (stored && isWebPage(stored)) throw new Error(statusReason(200));
    return stored;
  });
}

export async function deleteRemote(target: unknown): Promise<true> {
  await withRemote(target, '删除云端对象失败', (object) => object.remove().catch(unlessMissing(object)));
  return true;
}
