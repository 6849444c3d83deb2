/** Checks that give a value from a window its type, or refuse it in the operator's words. */

/** Numbers and numeric texts count; `missing` is said for no value at all. */
export function positiveInt(value: unknown, invalid: string, missing = invalid): number {
  if (value === undefined || value === null) throw new Error(missing);
  const number = typeof value === 'string' || typeof value === 'number' ? Number(value) : NaN;
  if (!Number.isSafeInteger(number) || number <= 0) throw new Error(invalid);
  return number;
}

export interface TextRule {
  /** Said for no text or only blanks; without it the text may be empty. */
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

export const isObject = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;

/** The members of an object from a window; anything else has none. */
export const membersOf = (value: unknown): Record<string, unknown> => (isObject(value) ? value : {});
