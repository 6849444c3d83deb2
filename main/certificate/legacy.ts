/*
 * Hands back the CA key and certificate kept in the data folder's `ca` directory, but only as a
 * matching pair. A file that is absent leads to null, while one that cannot be read makes the call
 * reject. Deleting the files is a separate call, which takes the client pair along.
 */
import { createPrivateKey, X509Certificate } from 'node:crypto';
import { readFile, rm } from 'node:fs/promises';
import { dataPath } from '../core/files';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import type { KeyAndCertificate } from './issue';

const FILES = ['ca.key', 'ca.crt', 'client.key', 'client.crt'];
const place = (name: string) => dataPath('ca', name);

async function read(name: string): Promise<string> {
  try {
    return (await readFile(place(name), 'utf8')).trim();
  } catch (error) {
    // Empty text stands for an absent file and ends in null at the caller's check, as a blank file
    // does.
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return '';
    // There may be an authority that all nodes trust: a new one in its place would cut them off.
    logger.warning('NodeCA', `迁移旧 CA 文件失败: ${messageOf(error)}`);
    throw error;
  }
}

function belongTogether({ key, cert }: KeyAndCertificate): boolean {
  try {
    // Both constructors throw on text they cannot parse, which counts as no match.
    return new X509Certificate(cert).checkPrivateKey(createPrivateKey(key));
  } catch {
    return false;
  }
}

/** The authority that earlier versions kept in files. */
export async function readLegacyAuthority(): Promise<KeyAndCertificate | null> {
  const [key, cert] = await Promise.all([read('ca.key'), read('ca.crt')]);
  if (!key || !cert) return null;
  if (belongTogether({ key, cert })) return { key, cert };
  logger.warning('NodeCA', '迁移旧 CA 文件失败: 私钥与证书无法使用');
  return null;
}

export async function removeLegacyFiles(): Promise<void> {
  // One file that is missing does not keep the others from being removed, and the call does not
  // reject.
  await Promise.allSettled(FILES.map((name) => rm(place(name))));
}
