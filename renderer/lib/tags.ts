export type TagKind = 'primary' | 'success' | 'info' | 'warning' | 'danger';

export interface TagInfo {
  label: string;
  tag: TagKind;
}
export type TagTable = Readonly<Record<string, TagInfo | undefined>>;
export type TagValue = string | number | null | undefined;

/** A value that the table lacks is shown as it is, an empty one as `empty`. */
export function tagOf(table: TagTable, value: TagValue, empty = '-'): TagInfo {
  const key = String(value ?? '');
  return (Object.hasOwn(table, key) && table[key]) || { label: key || empty, tag: 'info' };
}
