import { expect, test } from 'vitest';
import {
  baseName,
  formatFileSize,
  isArchiveFile,
  LISTED_AS_ARCHIVE,
  OPENED_AS_ARCHIVE,
  parentFolder,
  sourceFolder,
  type FileEntry,
} from './entries';
import { sortEntries } from './sortEntries';

test.each([
  ['/www/site/a.txt', '/www/site', '/www/site'],
  ['/a.txt', '', '/'],
  ['a.txt', '', '/'],
  [undefined, '', '/'],
])('%s lies in "%s" and is copied from "%s"', (path, parent, source) => {
  expect([parentFolder(path), sourceFolder(path)]).toEqual([parent, source]);
});

test.each([
  ['site.v2.TAR.GZ', 'site.v2'],
  ['app.TGZ', 'app'],
  ['release.old', 'release'],
  ['.bashrc', '.bashrc'],
])('the base name of %s is %s', (name, base) => {
  expect(baseName(name)).toBe(base);
});

test.each([
  [{ name: 'a.TAR.gz', type: 'file' }, true, true],
  [{ name: 'log.gz', type: 'file' }, true, false],
  [{ name: 'a.xz', type: 'archive' }, true, true],
  [{ name: 'zip', type: 'file' }, false, false],
])('%o is listed as an archive: %s, opened as one: %s', (entry, listed, opened) => {
  expect([LISTED_AS_ARCHIVE, OPENED_AS_ARCHIVE].map((endings) => isArchiveFile(entry, endings))).toEqual([
    listed,
    opened,
  ]);
});

test.each([
  [{}, '0 B'],
  [{ sizeBytes: -1 }, '-'],
  [{ sizeBytes: NaN }, '-'],
  [{ sizeBytes: 5 }, '5 B'],
  [{ sizeBytes: 1536 }, '1.5 KB'],
  [{ sizeBytes: 1024 ** 2 - 1 }, '1024 KB'],
  [{ sizeBytes: 1024 ** 3 }, '1.0 GB'],
  [{ sizeBytes: 1536, size: '1K' }, '1K'],
])('the size of %o reads %s', (entry, text) => {
  expect(formatFileSize({ name: '', ...entry })).toBe(text);
});

const entries: FileEntry[] = [
  { name: '第 10 章', sizeBytes: 7, modified: '2026-03-01 08:00:00' },
  { name: '北京', modified: '昨天' },
  { name: '第 2 章', sizeBytes: 7, modifiedTime: '2026-01-01 08:00:00' },
  { name: '安徽', sizeBytes: 0 },
];

test.each([
  ['name', false, '安徽,北京,第 2 章,第 10 章'],
  ['sizeBytes', false, '北京,安徽,第 10 章,第 2 章'],
  ['sizeBytes', true, '第 10 章,第 2 章,北京,安徽'],
  ['modified', false, '北京,安徽,第 2 章,第 10 章'],
] as const)('sorts by %s (descending: %s) and keeps the order of equals', (by, descending, order) => {
  expect(
    sortEntries(entries, { by, descending })
      .map(({ name }) => name)
      .join(),
  ).toBe(order);
});
