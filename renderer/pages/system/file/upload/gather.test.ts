import { expect, test } from 'vitest';
import { stubApi } from '@test/stub-api';
import { gatherDrop } from './gather';

type Entry = { name: string };
type Callback = (result?: unknown) => void;

const file = (name: string, isReadable = true) => ({
  name,
  file: (resolve: Callback, reject: Callback) => (isReadable ? resolve({ size: 1 }) : reject()),
});
const folder = (name: string, entries?: Entry[]) => ({
  name,
  isDirectory: true,
  createReader: () => ({
    readEntries: (resolve: Callback, reject: Callback) =>
      entries ? resolve(entries.splice(0, 100)) : reject(),
  }),
});
const files = (count: number) => Array.from({ length: count }, (_, index) => file(String(index)));

function drop(...entries: Entry[]) {
  stubApi({ getDroppedPath: (dropped) => `/home/${(dropped as File).name}` });
  const items = entries.map((entry) => ({ getAsFile: () => entry, webkitGetAsEntry: () => entry }));
  const text = { getAsFile: () => null };
  return gatherDrop({ items: [text, ...items] } as unknown as DataTransfer);
}

test.each([
  ['500 files', [folder('a', files(500))], false],
  ['501 files', [folder('a', files(501))], true],
  ['a 501st file inside a batch', [file('loose'), folder('a', files(500))], true],
  ['an empty folder after 500 files', [folder('a', files(500)), folder('b', [])], true],
])('a drop with %s is too much: %s', async (_, entries, hitLimit) => {
  const gathered = await drop(...entries);
  expect([gathered.files.length, gathered.hitLimit]).toEqual([500, hitLimit]);
});

test('what cannot be read is counted, and the rest keeps its place', async () => {
  const site = folder('site', [folder('locked'), file('gone', false), folder('img', [file('a.png')])]);
  expect(await drop(file('loose'), site)).toEqual({
    files: [
      { localPath: '/home/loose', relativePath: 'loose', size: 1 },
      { localPath: '/home/site/img/a.png', relativePath: 'site/img/a.png', size: 1 },
    ],
    hitLimit: false,
    leftOut: 2,
  });
});
