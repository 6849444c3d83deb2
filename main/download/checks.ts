/*
 * Checks the untyped options of a download, throwing an error that can be shown to the user.
 */
import { isObject, textField } from '../core/checks';

const MAX_FILENAME_LENGTH = 255;

export function checkOptions(value: unknown): Record<string, unknown> {
  if (!isObject(value)) throw new Error('参数必须为对象');
  return value;
}

export const filledText = (value: unknown, name: string) =>
  textField(value, { missing: `${name} 必须为非空字符串` });

export function absolutePath(value: unknown, name: string): string {
  if (typeof value !== 'string' || !value.startsWith('/'))
    throw new Error(`${name} 必须为绝对路径（以/开头）`);
  return value;
}

/** Empty when the window leaves the name to the reply. */
export function checkFilename(value: unknown): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string') throw new Error('filename 必须为字符串');
  // Counts UTF-16 units, not bytes: 100 Chinese characters pass although they take 300 bytes in
  // UTF-8, so writing the file can still fail.
  if (value.length > MAX_FILENAME_LENGTH)
    throw new Error(`filename 长度不能超过 ${MAX_FILENAME_LENGTH} 个字符`);
  return value;
}
