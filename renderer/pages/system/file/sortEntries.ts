import { modifiedOf, type FileEntry } from './entries';

export interface Sort {
  by: 'name' | 'sizeBytes' | 'modified';
  descending: boolean;
}

const collator = new Intl.Collator('zh-CN', { numeric: true });

const NUMBER_OF = {
  sizeBytes: (entry: FileEntry) => Number(entry.sizeBytes) || 0,
  modified: (entry: FileEntry) => Date.parse(modifiedOf(entry)) || 0,
};

/** Entries that compare equal keep the agent's order, in both directions. */
export function sortEntries(entries: FileEntry[], { by, descending }: Sort): FileEntry[] {
  const sign = descending ? -1 : 1;
  if (by === 'name') return entries.toSorted((a, b) => sign * collator.compare(a.name, b.name));

  // Reading a date costs far more than comparing two.
  const numbers = entries.map(NUMBER_OF[by]);
  return entries
    .map((_, index) => index)
    .sort((a, b) => sign * (numbers[a]! - numbers[b]!))
    .map((index) => entries[index]!);
}
