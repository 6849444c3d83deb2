/*
 * Checks that a mode shows only its permission bits and that a prefix loses just its last name.
 */
import { expect, test } from 'vitest';
import { formatMode, parentOf } from './entries';

// 0o041777 & 0o777 is 0o777, so the higher bits vanish, and short results are not padded.
test.each([
  [0o100644, '0644'],
  [0o041777, '0777'],
  [0o100044, '044'],
  [0, '00'],
  [undefined, '-'],
])('the mode %o shows as %s', (mode, text) => expect(formatMode(mode)).toBe(text));

test.each([
  ['', ''],
  ['a/', ''],
  ['a/b c/', 'a/'],
])('the parent of "%s" is "%s"', (prefix, parent) => expect(parentOf(prefix)).toBe(parent));
