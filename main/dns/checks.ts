import { domainToASCII } from 'node:url';
import { positiveInt, textField } from '../core/checks';

const DOMAIN_RE = /^(?!-)[a-z\d-]{1,63}(?<!-)(\.[a-z\d-]{1,63})*\.([a-z]{2,}|xn--[a-z\d-]+)$/;
const NAME_MAX = 253;

/** Empty for a text that is no name. Node's own function cuts an address after its host, and makes one name of a list. */
export const asciiName = (name: string) => (/[/?#\\,，、;；]/.test(name) ? '' : domainToASCII(name));

/** The name in its ASCII form; providers list a Chinese one as it is read. */
export function validateDomain(value: unknown): string {
  if (!value) throw new Error('缺少参数 domain');
  if (typeof value !== 'string') throw new Error('domain 必须是字符串');
  if (value.length > NAME_MAX) throw new Error(`domain 长度不能超过${NAME_MAX}个字符`);
  const name = asciiName(value);
  if (!DOMAIN_RE.test(name)) throw new Error('domain 格式不合法');
  return name;
}

/** These ids come from a provider's own list, so a text of digits does not count. */
const listedId = (value: unknown, name: string) =>
  positiveInt(typeof value === 'string' ? NaN : value, `${name} 必须是正整数`, `缺少参数 ${name}`);

export const validateDomainId = (value: unknown) => listedId(value, 'domainId');
export const validateRecordId = (value: unknown) => listedId(value, 'recordId');

/** For ids with more digits than a number holds: rounded, they would name another record. */
export const validateLongRecordId = (value: unknown) =>
  typeof value === 'string' && /^0*[1-9]\d*$/.test(value) ? value : validateRecordId(value);

export const validatePage = (value: unknown) => positiveInt(value ?? 1, 'page 必须是正整数');

export const validateKeyword = (value: unknown) =>
  typeof value === 'string' ? textField(value, { max: 64, tooLong: 'keyword 长度不能超过64个字符' }) : value;

export function validateRecordType(value: unknown, types: string[]): void {
  if (!value) throw new Error('缺少参数 type');
  if (!types.includes(value as string)) throw new Error(`type 必须是 ${types.join(', ')} 之一`);
}

/** The trimmed host record; without a text, the provider's default applies. */
export function validateHost(value: unknown, label: string): string | undefined {
  if (typeof value !== 'string') return undefined;
  if (/\.\.|\//.test(value)) throw new Error(`${label} 不能包含路径遍历字符`);
  if (/[<>"'&]/.test(value)) throw new Error(`${label} 不能包含特殊字符 < > " ' &`);
  return textField(value, { max: NAME_MAX, tooLong: `${label} 长度不能超过${NAME_MAX}个字符` });
}

export function validateValue(value: unknown): void {
  if (typeof value === 'string' && value.length > 1000) throw new Error('value 长度不能超过1000个字符');
}
