import { normalize, resolve } from 'node:path';
import { isObject, membersOf } from '../core/checks';
import { validateCredentialId } from '../credential/checks';

const PATH_MAX_LENGTH = 1024;
const NAME_MAX_LENGTH = 255;
const NAME_RE = /^[\w\u4e00-\u9fa5. -]+$/;
// eslint-disable-next-line no-control-regex -- these are what is refused
const CONTROL_CHARACTER = /[\u0000-\u001f\u007f]/;

/** A request's arguments with the credential checked, which always comes first. */
export function withAccount(args: unknown): { credentialId: number } & Record<string, unknown> {
  const given = membersOf(args);
  return { ...given, credentialId: validateCredentialId(given.credentialId) };
}

function pathText(value: unknown, paramName: string): string {
  if (typeof value !== 'string' || !value) throw new Error(`缺少参数 ${paramName}`);
  if (value.length > PATH_MAX_LENGTH) throw new Error(`${paramName} 长度不能超过 ${PATH_MAX_LENGTH} 个字符`);
  return value;
}

/** Returns the path as it was given: blanks belong to a name. */
export function validateRemotePath(value: unknown, paramName: string): string {
  const path = pathText(value, paramName);
  if (path.includes('..')) throw new Error(`${paramName} 不能包含 ".."`);
  if (CONTROL_CHARACTER.test(path)) throw new Error(`${paramName} 包含非法控制字符`);
  return path;
}

/** Returns the absolute path. */
export function validateLocalPath(value: unknown, paramName: string): string {
  const path = normalize(pathText(value, paramName));
  if (path.includes('..') || path.includes('~')) throw new Error(`${paramName} 包含非法字符`);
  return resolve(path);
}

export function nameText(value: unknown, label: string): string {
  if (!value) throw new Error(`缺少参数 ${label}`);
  if (typeof value !== 'string') throw new Error(`${label} 必须是字符串`);
  if (value.length > NAME_MAX_LENGTH) throw new Error(`${label} 长度不能超过 ${NAME_MAX_LENGTH} 个字符`);
  return value;
}

export function checkNameCharacters(name: string, label: string): string {
  if (!NAME_RE.test(name)) throw new Error(`${label} 包含非法字符`);
  return name;
}

/** A name for a folder or an entry, trimmed. */
export const validateName = (value: unknown, label: string) =>
  checkNameCharacters(nameText(typeof value === 'string' ? value.trim() : value, label), label);

export interface UploadItem {
  localPath: string;
}

/** `accepted` says in the error message what may be uploaded; `more` checks what an item has beside its path. */
export function validateItems<More = unknown>(
  value: unknown,
  accepted: string,
  more?: (item: Record<string, unknown>, label: string) => More,
): (UploadItem & More)[] {
  if (!Array.isArray(value) || !value.length) throw new Error(`缺少参数 items（待上传${accepted}列表）`);
  return Array.from(value, (item: unknown, index) => {
    const label = `items[${index}]`;
    if (!isObject(item)) throw new Error(`${label} 必须是对象类型`);
    return {
      localPath: validateLocalPath(item.localPath, `${label}.localPath`),
      ...(more?.(item, label) as More),
    };
  });
}
