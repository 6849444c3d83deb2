/*
 * Turns a replica's whole setup into a password-protected text and back. Building checks the
 * password, derives a key with scrypt, seals the content as JSON and puts a magic line before the
 * box. Parsing goes the reverse way: magic line, box, key from the file's own scrypt parameters,
 * unsealing, then a check of the structure. The content is not looked at before the box has been
 * unsealed.
 */
import { randomBytes, scrypt, type ScryptOptions } from 'node:crypto';
import { promisify } from 'node:util';
import { isObject, membersOf } from '../core/checks';
import { seal, unseal } from '../secrets/seal';
import { explained } from './explained';
import { isStorageType, validatePayload, type SyncPayload } from './payload';
import type { SyncCloudTarget } from './target';

const BUNDLE_MAGIC = 'KVRSYNCB1';
const BUNDLE_VERSION = 1;
const SCRYPT = { N: 2 ** 15, r: 8, p: 1 };
const SCRYPT_KEYLEN = 32;
/**
 * scrypt needs about 128 * N * r bytes, here 128 * 32768 * 8, or 32 MiB. Node's default cap is
 * also 32 MiB, so the derivation needs this higher one.
 */
const SCRYPT_MAXMEM = 64 * 1024 * 1024;
/** What a file may ask of this machine. */
const KDF_LIMITS = { N: [1, 2 ** 22], r: [1, 16], p: [1, 8], keyLen: [16, 64] } as const;

/** Everything that makes a desktop a replica. The file and its password are the right to manage every server. */
export interface SyncBundleContent {
  v: 1;
  exportedAt: string;
  keyId: string;
  rsaPrivateKey: string;
  payload: SyncPayload;
  cloud: SyncCloudTarget;
}

const deriveKey = (password: string, salt: Buffer, length: number, cost: ScryptOptions) =>
  promisify<string, Buffer, number, ScryptOptions, Buffer>(scrypt)(password, salt, length, {
    ...cost,
    maxmem: SCRYPT_MAXMEM,
  });

/**
 * A missing member becomes the text "undefined", which decodes to a few wrong bytes instead of
 * throwing here; the failure then shows when the box is unsealed.
 */
const fromBase64 = (text: unknown) => Buffer.from(String(text), 'base64');

async function passwordWrap(plaintext: Buffer, password: string) {
  const salt = randomBytes(16);
  const { iv, tag, ciphertext } = seal(plaintext, await deriveKey(password, salt, SCRYPT_KEYLEN, SCRYPT));
  return {
    v: 1,
    kdf: { name: 'scrypt', ...SCRYPT, salt: salt.toString('base64'), keyLen: SCRYPT_KEYLEN },
    cipher: 'A256GCM',
    iv: iv.toString('base64'),
    tag: tag.toString('base64'),
    ct: ciphertext.toString('base64'),
  };
}

async function passwordUnwrap(box: unknown, password: string): Promise<Buffer> {
  const { kdf: given, iv, tag, ct } = membersOf(box);
  const kdf = membersOf(given);
  if (kdf.name !== 'scrypt') throw new Error(`不支持的 KDF 算法: ${kdf.name}`);
  // These numbers come from the file and set the cost of the derivation, so they are checked
  // before scrypt runs. Both bounds are allowed, and a number written as text is refused.
  for (const [name, [least, most]] of Object.entries(KDF_LIMITS)) {
    const value = kdf[name];
    if (!Number.isInteger(value) || Number(value) < least || Number(value) > most)
      throw new Error('文件 KDF 参数非法（可能已损坏）');
  }
  const { N, r, p, keyLen } = kdf as Record<keyof typeof KDF_LIMITS, number>;
  const key = await deriveKey(password, fromBase64(kdf.salt), keyLen, { N, r, p });
  // A wrong key and altered bytes fail the same authentication check, so one message has to cover
  // both.
  return explained('密码错误或文件已损坏', () =>
    unseal({ iv: fromBase64(iv), tag: fromBase64(tag), ciphertext: fromBase64(ct) }, key),
  );
}

function assertPasswordStrength(password: string): void {
  if (password.length < 8) throw new Error('口令长度至少 8 位');
  if (/^[0-9]+$/.test(password)) throw new Error('口令不能为纯数字');
}

export async function buildBundle(content: SyncBundleContent, password: string): Promise<string> {
  assertPasswordStrength(password);
  const box = await passwordWrap(Buffer.from(JSON.stringify(content)), password);
  return `${BUNDLE_MAGIC}\n${JSON.stringify(box)}`;
}

function checkTarget(value: unknown): SyncCloudTarget {
  if (!isObject(value)) throw new Error('协同文件缺少云端目标');
  const { type, config, path } = value;
  if (!isStorageType(type)) throw new Error('协同文件的云端目标类型非法');
  if (!isObject(config) || typeof path !== 'string') throw new Error('协同文件的云端目标配置非法');
  return { type, config, path };
}

function validateBundleStructure(value: unknown): SyncBundleContent {
  if (!isObject(value)) throw new Error('协同文件内容缺失');
  const { v, exportedAt, keyId, rsaPrivateKey, payload, cloud } = value;
  if (v !== BUNDLE_VERSION) throw new Error(`不支持的协同文件版本 v=${v}，请升级主控程序`);
  if (!keyId || typeof keyId !== 'string') throw new Error('协同文件缺少密钥指纹');
  if (typeof rsaPrivateKey !== 'string' || !rsaPrivateKey.includes('-----BEGIN'))
    throw new Error('协同文件缺少 RSA 私钥');
  const target = checkTarget(cloud);
  // Built anew from the checked members, so unknown ones in the file are dropped. A missing
  // exportedAt becomes an empty string.
  return {
    v,
    exportedAt: String(exportedAt ?? ''),
    keyId,
    rsaPrivateKey,
    payload: validatePayload(payload),
    cloud: target,
  };
}

export async function parseBundle(text: string, password: string): Promise<SyncBundleContent> {
  const lineEnd = text.indexOf('\n');
  // The trim lets a magic line pass that ends in a carriage return.
  if (lineEnd < 0 || text.slice(0, lineEnd).trim() !== BUNDLE_MAGIC)
    throw new Error('不是有效的协同文件（魔数不匹配）');
  const box = explained('协同文件结构损坏', () => JSON.parse(text.slice(lineEnd + 1)));
  const plaintext = await passwordUnwrap(box, password);
  return validateBundleStructure(explained('协同文件内容损坏', () => JSON.parse(plaintext.toString())));
}
