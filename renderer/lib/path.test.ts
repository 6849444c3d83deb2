/*
 * Checks that values are encoded; `..` passes as a parameter after the question mark but is
 * refused as a segment.
 */
import { expect, test } from 'vitest';
import { path } from './path';

test('a value stays one segment or one parameter', () => {
  expect(path`/containers/${'a/b?c#d %中'}/logs?tail=${200}&dir=${'..'}&q=${'x&y+z'}`).toBe(
    '/containers/a%2Fb%3Fc%23d%20%25%E4%B8%AD/logs?tail=200&dir=..&q=x%26y%2Bz',
  );
});

test.each(['', '.', '..'])('refuses the segment "%s"', (name) => {
  expect(() => path`/containers/${name}`).toThrow('名称无效');
});
