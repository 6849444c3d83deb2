import { createPinia } from 'pinia';
import { expect, test } from 'vitest';
import { useClipboard } from './useClipboard';

test('an entry is known by node, folder and name, and its id is never used again', () => {
  const clipboard = useClipboard(createPinia());
  const inFolder = (folder: string) => ({ name: 'a.txt', relativePath: `${folder}/a.txt` });
  expect(clipboard.addItems('5', [inFolder(''), inFolder('/x')])).toBe(2);
  expect(clipboard.addItems('5', [inFolder('/x'), inFolder('/y')])).toBe(1);
  expect(clipboard.addItems('7', [inFolder('')])).toBe(1);
  expect(clipboard.removeByNodeId('5')).toBe(3);
  clipboard.addItems('5', [inFolder('/x')]);
  expect(clipboard.items).toEqual([
    { id: 4, nodeId: '7', path: '/', name: 'a.txt', type: 'file' },
    { id: 5, nodeId: '5', path: '/x', name: 'a.txt', type: 'file' },
  ]);
});
