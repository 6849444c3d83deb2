/*
 * Checks that cutting a text into blocks loses nothing, respects both size limits and never splits
 * a character.
 */
import { expect, test } from 'vitest';
import { splitIntoBlocks } from './textBlocks';

test.each([
  ['nothing', '', []],
  ['a last line without its break', 'a\n\nb', [3]],
  ['many lines', 'line\n'.repeat(450), [200, 200, 50]],
  ['long lines, which stay whole', `${'x'.repeat(20_000)}\n`.repeat(5), [2, 2, 1]],
  ['one endless line', `x${'😀'.repeat(60_000)}`, [1, 1, 1]],
])('the blocks of %s join to the same text', (_case, text, lines) => {
  const blocks = splitIntoBlocks(text);
  expect(blocks.map((block) => block.lines)).toEqual(lines);
  expect(blocks.map((block) => block.text).join('')).toBe(text);
  // With the u flag this matches only half of a broken pair. In the endless line the 50,000 limit
  // falls inside an emoji, so the first block ends one unit earlier.
  expect(blocks.filter((block) => /\p{Surrogate}/u.test(block.text))).toEqual([]);
});
