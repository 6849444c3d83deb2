/*
 * Checks how names from outside become local paths: cleaning a name, choosing a free path, placing
 * files inside a downloaded folder and reading a name from a reply header. Path choices depend on
 * both the disk and the reservations held in module memory, so the expectations within the sharing
 * test build on each other in order.
 */
import { mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { app } from 'electron';
import { expect, test, vi } from 'vitest';
import {
  createSaveFolder,
  parseFilename,
  placeInFolder,
  releaseSavePath,
  resolveSavePath,
  sanitizeFilename,
} from './save-path';

vi.mock('electron', () => import('../../test/electron-stub'));

// The third column is the name on Windows, given only where it differs. For `a\b?.txt` a backslash
// separates folders there, which leaves `b?.txt` and then `b_.txt`; elsewhere it is an ordinary
// character.
test.each([
  ['report.pdf', 'report.pdf'],
  ['../../x.sh', 'x.sh'],
  ['CON', '_CON'],
  ['nul.txt', '_nul.txt'],
  ['CONSOLE.txt', 'CONSOLE.txt'],
  ['notes. . ', 'notes'],
  [' ...', 'download'],
  ['app-10:30.log', 'app-10:30.log', 'app-10_30.log'],
  ['a\\b?.txt', 'a\\b?.txt', 'b_.txt'],
])('%j is saved as %j', (name, saved, onWindows = saved) => {
  expect(sanitizeFilename(name, 'linux')).toBe(saved);
  expect(sanitizeFilename(name, 'win32')).toBe(onWindows);
});

test('two transfers never share a path, and one given back is free again', () => {
  const downloads = app.getPath('downloads');
  const choose = (name: string) => basename(resolveSavePath(name));
  // None of these files exists on disk; reservations alone cause the numbers. They compare in
  // lower case, so `A.tar.gz` meets `a.tar.gz`, and the number goes before the last extension
  // only.
  expect([choose('a.tar.gz'), choose('A.tar.gz'), choose('.env'), choose('.env')]).toEqual([
    'a.tar.gz',
    'A.tar (1).gz',
    '.env',
    '.env (1)',
  ]);
  releaseSavePath(join(downloads, 'a.tar.gz'));
  expect(choose('a.tar.gz')).toBe('a.tar.gz');

  writeFileSync(join(downloads, 'taken'), '');
  // A link to nowhere still occupies its name: `lstat` sees the link itself, where following it
  // would report nothing there.
  symlinkSync('/nowhere', join(downloads, 'taken (1)'));
  expect(choose('taken')).toBe('taken (2)');
  expect([createSaveFolder('photos'), createSaveFolder('photos')].map((path) => basename(path))).toEqual([
    'photos',
    'photos (1)',
  ]);
  expect(readdirSync(downloads)).toContain('photos (1)');
});

test('a downloaded folder keeps its files inside', () => {
  const folder = join(app.getPath('downloads'), 'folder');
  mkdirSync(folder, { recursive: true });
  expect(placeInFolder(folder, 'logs//v1..2.txt')).toBe(join(folder, 'logs', 'v1..2.txt'));
  expect(() => placeInFolder(folder, '../../x')).toThrow('检测到路径遍历攻击');
  // This path resolves to `b` inside the folder and passes the first check, so the separate check
  // for `..` components has to refuse it.
  expect(() => placeInFolder(folder, 'a/../b')).toThrow('文件路径不能包含 ..');
});

// The extended `filename*` wins wherever it stands, unless its percent encoding is broken, as in
// `%E6%8`. The last row holds UTF-8 bytes read as Latin-1, the way header text arrives.
test.each([
  ['attachment', null],
  ['attachment; filename=a.txt; size=3', 'a.txt'],
  ['attachment; filename="my report;1.txt"', 'my report;1.txt'],
  [String.raw`attachment; filename="say \"hi\".txt"`, 'say "hi".txt'],
  [`attachment; filename*=UTF-8''%E6%8A%A5%E5%91%8A.pdf; filename="a.pdf"`, '报告.pdf'],
  [`attachment; filename="a.pdf"; filename* = utf-8''%E6%8A%A5.pdf`, '报.pdf'],
  [`attachment; filename="a.pdf"; filename*=UTF-8''%E6%8`, 'a.pdf'],
  [Buffer.from('attachment; filename="报告.pdf"').toString('latin1'), '报告.pdf'],
])('%s names %j', (header, name) => {
  expect(parseFilename({ 'content-disposition': header })).toBe(name);
});
