import { createPinia } from 'pinia';
import { expect, test } from 'vitest';
import { useNodeStore } from '@/features/nodes/useNodeStore';
import { stubApi } from '@test/stub-api';
import { useClipboard } from './useClipboard';

let address = '10.0.0.5:3008';
stubApi({
  nodeTypes: async () => [{ id: 5, type: '1', address, remark: '' }],
  nodeOnChanged: () => () => {},
});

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

test('nothing is pasted that lay on a server which has left its id', async () => {
  const pinia = createPinia();
  const clipboard = useClipboard(pinia);
  const nodes = useNodeStore(pinia);
  await nodes.refreshNodes();
  clipboard.addItems('5', [{ name: 'a.txt', relativePath: '/a.txt' }]);
  await nodes.refreshNodes();
  expect(clipboard.items).toHaveLength(1);
  address = '10.0.0.6:3008';
  await nodes.refreshNodes();
  expect(clipboard.items).toEqual([]);
});
