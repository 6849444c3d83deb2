import { setImmediate as nextTurn } from 'node:timers/promises';
import type { LongList } from '@bridge/json';

/** More than a page can show. */
export const MAX_LISTED = 200_000;
const STEP = 2000;

export function checkEntryCount(count: number, most = MAX_LISTED): void {
  if (count > most) throw new Error(`目录过大，条目超过 ${most} 个`);
}

/** A folder's entries for a page, in order. Made at once, those of a large folder would stall the windows. */
export async function listInSteps<Entry, Item>(
  entries: Entry[],
  toItem: (entry: Entry) => Item,
  order: (a: Item, b: Item) => number,
): Promise<LongList<Item>> {
  let runs: Item[][] = [];
  for (let at = 0; at < entries.length; at += STEP) {
    runs.push(
      entries
        .slice(at, at + STEP)
        .map(toItem)
        .sort(order),
    );
    await nextTurn();
  }
  while (runs.length > 1) {
    const merged: Item[][] = [];
    for (let at = 0; at < runs.length; at += 2) {
      // Two sorted runs take a single pass.
      merged.push(runs[at]!.concat(runs[at + 1] ?? []).sort(order));
      await nextTurn();
    }
    runs = merged;
  }
  const [items = []] = runs;
  if (items.length <= STEP) return { items };
  const more: string[] = [];
  for (let at = STEP; at < items.length; at += STEP) {
    more.push(JSON.stringify(items.slice(at, at + STEP)));
    await nextTurn();
  }
  return { items: items.slice(0, STEP), more };
}
