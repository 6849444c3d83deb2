/*
 * Checks that a stamp is cut from the suggested name and decides whose export a file is, and that
 * a file without one must begin with the instance's name and a hyphen.
 */
import { expect, test } from 'vitest';
import { isExportOf, suggestName } from './exportNames';

test.each([
  ['web-20250101-120000.tar.gz', 'web', true],
  ['web-01-20250101-120000.TAR.GZ', 'web-01', false],
  ['web-by-hand.tar.gz', 'web-by-hand', true],
  ['webshop.tar.gz', 'webshop', false],
])('%s suggests the name %s; an export of "web": %s', (file, name, isOwn) => {
  expect([suggestName(file), isExportOf('web', file)]).toEqual([name, isOwn]);
});
