/** A text as it was given, or undefined for no value. Its length counts before any trimming. */
export function limitedText(value: unknown, name: string, max: number): string | undefined {
  if (value === undefined || value === null) return undefined;
  if (typeof value !== 'string') throw new Error(`${name} 必须是字符串`);
  if (value.length > max) throw new Error(`${name} 长度不能超过 ${max} 个字符`);
  return value;
}
