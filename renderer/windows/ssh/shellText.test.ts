/*
 * Encodes each piece by itself, so that both its bytes and its characters can be checked.
 */
import { expect, test } from 'vitest';
import { TERM_DATA_MAX_BYTES } from '@bridge/ssh-term';
import { splitInput } from './shellText';

// The leading `a` moves every pair by one unit: whether the first cut falls at an odd or an even
// place, one row has a pair across it.
test.each([
  ['letters', 'a'.repeat(200_000)],
  ['characters of three bytes', '中'.repeat(70_000)],
  ['pairs at even places', '😀'.repeat(50_000)],
  ['pairs at odd places', `a${'😀'.repeat(50_000)}`],
])('long input of %s arrives whole in pieces within the limit', (_name, text) => {
  const pieces = [...splitInput(text)].map((piece) => new TextEncoder().encode(piece));
  expect(Math.max(...pieces.map(({ length }) => length))).toBeLessThanOrEqual(TERM_DATA_MAX_BYTES);
  expect(pieces.map((piece) => new TextDecoder().decode(piece)).join('') === text).toBe(true);
});
