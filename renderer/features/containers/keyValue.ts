export interface KeyValue {
  key: string;
  value: string;
}

/** Splits KEY=VALUE at its first "=". An entry without one, or that begins with one, is all key. */
export function splitKeyValue(entry: string): KeyValue {
  const at = entry.indexOf('=');
  return at > 0 ? { key: entry.slice(0, at), value: entry.slice(at + 1) } : { key: entry, value: '' };
}

/** KEY=VALUE for each row that has a key. The value stays as it was entered. */
export const joinKeyValues = (rows: readonly KeyValue[]): string[] =>
  rows.filter(({ key }) => key.trim()).map(({ key, value }) => `${key.trim()}=${value}`);

/** Matches the names of variables and options whose values are likely to be secrets. */
export const SENSITIVE_KEY_RE = /pass|secret|token|key|pwd|credential/i;
