import type { AiChatEntry } from './entries';

/** What the views draw at a time: so many rows, or fewer when their texts are long. */
const MAX_ROWS = 50;
const MAX_CHARACTERS = 50_000;
/** However long: a new question, its answer, and the answer that it goes on from. */
const MIN_ROWS = 3;

/** The first of the entries that are drawn when those up to `end` come into view. */
export function firstShown(entries: AiChatEntry[], end = entries.length): number {
  let first = end;
  let characters = 0;
  while (first > 0 && end - first < MAX_ROWS) {
    characters += entries[first - 1]!.content.length;
    if (characters > MAX_CHARACTERS && end - first >= MIN_ROWS) break;
    first--;
  }
  return first;
}
