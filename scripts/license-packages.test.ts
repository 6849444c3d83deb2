/*
 * Feeds `repositoryAddress` several spellings of one repository, and two inputs that yield no
 * address.
 */
import { expect, test } from 'vitest';
import { repositoryAddress } from './license-packages';

test('a repository is named by an address that opens in a browser, or not at all', () => {
  const address = 'https://github.com/owner/some.thing';
  // The first two match the short form; the rest need a host with a dot after `@` or `//`.
  // `somebody` has no dot, so its row matches at `@`.
  const cases: [Parameters<typeof repositoryAddress>[0], string][] = [
    ['owner/some.thing', address],
    ['github:owner/some.thing', address],
    ['git@github.com:owner/some.thing.git', address],
    [{ url: 'git+https://somebody@github.com/owner/some.thing.git' }, address],
    [{ url: 'git+ssh://git@github.com/owner/some.thing.git' }, address],
    [{ url: 'git://github.com/owner/some.thing.git' }, address],
    [{ url: 'http://github.com/owner/some.thing' }, address],
    [{ url: 'javascript:alert(1)' }, ''],
    [undefined, ''],
  ];
  for (const [repository, expected] of cases) expect(repositoryAddress(repository)).toBe(expected);
});
