import { expect, test } from 'vitest';
import { lineAt, toEditable } from './text';

test.each([
  ['a\nb\n', 'a\nb\n', '\n', false],
  ['a\r\nb\r\n', 'a\nb\n', '\r\n', false],
  ['a\r\nb\n', 'a\nb\n', '\n', true],
  ['a\r\r\nb', 'a\n\nb', '\n', true],
  ['\uFFFD\r\n', '\uFFFD\n', '\r\n', true],
])('%j is edited as %j and saved with %j (lossy: %s)', (content, text, lineEnd, isLossy) => {
  expect(toEditable(content)).toEqual({ text, lineEnd, isLossy });
});

test('a line feed belongs to the line that it ends', () => {
  expect([0, 1, 2, 3, Infinity].map((position) => lineAt('a\n\nb\n', position))).toEqual([1, 1, 2, 3, 4]);
});
