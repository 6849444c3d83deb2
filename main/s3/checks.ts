/*
 * Turns the untyped arguments of S3 requests into checked values, or throws an Error whose message
 * names the argument. The optional validators give undefined for null or undefined and so leave a
 * default to the caller. The two that take a whole argument object build on optionalPrefix, in
 * which an empty string stands for the root.
 */
import { positiveInt } from '../core/checks';
import { checkNameCharacters, nameText, validateRemotePath } from '../storage/checks';
import { withoutTrailingSlashes } from '../storage/names';

const TOKEN_MAX_LENGTH = 1024;
const PRESIGN_MAX_EXPIRES = 604_800;
const DELETE_KEYS_MAX = 1000;

/** Empty for the root. */
export const optionalPrefix = (value: unknown) => (value ? validateRemotePath(value, 'prefix') : '');

export function validateContinuationToken(token: unknown): string | undefined {
  if (token === undefined || token === null) return undefined;
  if (typeof token !== 'string') throw new Error('continuationToken 必须是字符串');
  if (token.length > TOKEN_MAX_LENGTH)
    throw new Error(`continuationToken 长度不能超过 ${TOKEN_MAX_LENGTH} 个字符`);
  return token;
}

export function validateExpiresIn(value: unknown): number | undefined {
  if (value === undefined || value === null) return undefined;
  const seconds = positiveInt(value, 'expiresIn 必须是正整数');
  if (seconds > PRESIGN_MAX_EXPIRES) throw new Error(`expiresIn 不能超过 ${PRESIGN_MAX_EXPIRES} 秒`);
  return seconds;
}

export function validateNewFolder(given: Record<string, unknown>) {
  const folderName = nameText(given.folderName, 'folderName');
  const prefix = optionalPrefix(given.prefix);
  // The characters are checked before trimming, so the check also sees the ends that trim removes.
  // A name of blanks alone becomes empty and counts as missing.
  const name = checkNameCharacters(folderName, 'folderName').trim();
  if (!name) throw new Error('缺少参数 folderName');
  return { prefix, name };
}

export function validateDeletion(given: Record<string, unknown>): { keys: string[]; prefix: string | null } {
  const keys = given.keys || [];
  if (Array.isArray(keys) && !keys.length && !given.prefix) throw new Error('缺少参数 keys 或 prefix');
  const prefix = optionalPrefix(given.prefix) || null;
  // '//' is truthy, yet nothing remains of it without its slashes.
  if (prefix && !withoutTrailingSlashes(prefix).trim()) throw new Error('不能删除整个存储桶');
  if (!Array.isArray(keys)) throw new Error('keys 必须是数组');
  if (keys.length > DELETE_KEYS_MAX) throw new Error(`keys 数量不能超过 ${DELETE_KEYS_MAX} 条`);
  // Array.from visits the holes of a sparse array as undefined, so they are checked too; map would
  // skip them.
  return { keys: Array.from(keys, (key) => validateRemotePath(key, 'keys')), prefix };
}
