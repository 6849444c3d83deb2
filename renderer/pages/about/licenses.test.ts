/*
 * Filters three sample packages by a keyword and compares the names that remain, in their order.
 */
import { expect, test } from 'vitest';
import { filterPackages } from './licenses';

test('a keyword is looked for in names and licences, whatever its letter case and outer blanks', () => {
  const packages = [
    { name: 'Commits', license: 'ISC' },
    { name: 'ssh', license: '(MIT OR Apache-2.0)' },
    { name: 'zlib', license: 'Zlib' },
  ].map((row) => ({ ...row, version: '1.0.0', repository: '' }));
  const found = (keyword: string) => filterPackages(packages, keyword).map(({ name }) => name);
  // Commits is found by its name, which contains "mit", and ssh by its licence.
  expect(found(' mit ')).toEqual(['Commits', 'ssh']);
  expect(found('  ')).toEqual(['Commits', 'ssh', 'zlib']);
  expect(found('gpl')).toEqual([]);
});
