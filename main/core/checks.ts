/** Checks that give a value from a window its type, or throw a message for the operator. */

/** Numbers and numeric texts count; `missing` is the message for no value at all. */
export function positiveInt(value: unknown, invalid: string, missing = invalid): number {
  if (value === undefined || value === null) throw new Error(missing);
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : NaN;
  if (!Number.isSafeInteger(number) || number <= 0) throw new Error(invalid);
  return number;
}

export const isPort = (value: unknown): value is number =>
  typeof value === 'number' && Number.isInteger(value) && value >= 1 && value <= 65535;

export interface TextRule {
  /** The message for no text or only blanks; without it the text may be empty. */
  missing?: string;
  max?: number;
  tooLong?: string;
}

/** The trimmed text. */
export function textField(
  value: unknown,
  { missing, max = Infinity, tooLong = missing }: TextRule = {},
): string {
  const text = typeof value === 'string' ? value.trim() : '';
  if (!text && missing) throw new Error(missing);
  if (text.length > max) throw new Error(tooLong ?? `文本不能超过 ${max} 个字符`);
  return text;
}

/** A text that a request cannot do without, as it was given. */
export function requiredText(value: unknown, name: string): string {
  if (typeof value !== 'string') throw new Error(`参数 ${name} 必须是字符串类型`);
  if (!value.trim()) throw new Error(`缺少参数 ${name}`);
  return value;
}

export function optionalText(value: unknown, name: string): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string') throw new Error(`参数 ${name} 必须是字符串类型`);
  return value;
}

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

export const isPlainObject = (value: unknown): value is Record<string, unknown> =>
  isObject(value) && !Array.isArray(value);

/** An object that has no members but the given ones. */
export function objectWith(value: unknown, fields: readonly string[]): Record<string, unknown> {
  if (!isPlainObject(value)) throw new Error('入参必须是对象');
  const unknown = Object.keys(value).find((field) => !fields.includes(field));
  if (unknown !== undefined) throw new Error(`未知字段: ${unknown}`);
  return value;
}

/** The members of an object from a window; anything else has none. */
export const membersOf = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {});
