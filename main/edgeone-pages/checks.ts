/*
 * Turns unknown values into arguments for the Pages functions, or throws an error that names the
 * field. The optional ones fall back to a default or to undefined; the others insist on a value.
 */
import type { PagesEnvironment } from '@bridge/edgeone-pages';
import { limitedText } from '../cloud/checks';
import { textField } from '../core/checks';
import { parseUrl } from '../core/urls';

const MAX_OFFSET = 10_000;
/** On a drive, from the root, or on a Windows share. */
const ABSOLUTE_PATH = /^([a-z]:\\|\/|\\\\)/i;

/**
 * Any falsy value, such as an empty string or 0, is treated as missing.
 */
function requiredText(value: unknown, name: string, max: number): string {
  const text = limitedText(value || undefined, name, max);
  if (!text) throw new Error(`缺少参数 ${name}`);
  return text;
}

export function validateOffset(value: unknown): number {
  // Only real numbers count: `'20'` and NaN become 0, -5 becomes 0 and 7.9 becomes 7.
  const offset = Number.isFinite(value) ? Math.max(0, Math.floor(value as number)) : 0;
  if (offset > MAX_OFFSET) throw new Error(`offset 不能超过 ${MAX_OFFSET}`);
  return offset;
}

/**
 * The length limit applies before trimming, so surrounding blanks count towards it.
 */
export const validateKeyword = (value: unknown) => limitedText(value || undefined, 'keyword', 100)?.trim();

export function validateProjectId(value: unknown): string {
  const id = textField(value, {
    missing: '缺少参数 projectId',
    max: 64,
    tooLong: 'projectId 长度不能超过 64 个字符',
  });
  if (!/^[a-z\d-]+$/i.test(id)) throw new Error('projectId 只能包含字母、数字和连字符');
  return id;
}

export function validateLocalPath(value: unknown): string {
  const path = requiredText(value, 'localPath', 1024);
  // Two dots are refused anywhere, even inside a name such as `a..b`.
  if (path.includes('..')) throw new Error('localPath 不能包含路径遍历字符');
  if (!ABSOLUTE_PATH.test(path)) throw new Error('localPath 必须是有效的绝对路径');
  return path;
}

export function validateEnv(value: unknown): PagesEnvironment {
  if (!value) return 'Production';
  if (value !== 'Production' && value !== 'Preview') throw new Error('env 必须是 Production 或 Preview 之一');
  return value;
}

export function validateUrl(value: unknown): string {
  const text = requiredText(value, 'url', 2048);
  const url = parseUrl(text);
  if (!url) throw new Error('url 格式无效');
  if (url.protocol !== 'http:' && url.protocol !== 'https:') throw new Error('url 协议必须是 http 或 https');
  // The text is returned as it was given, not in the normalised form of the parsed URL.
  return text;
}
