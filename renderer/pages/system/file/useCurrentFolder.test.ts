import { beforeEach, expect, test } from 'vitest';
import { nextTick } from 'vue';
import { useCurrentFolder } from './useCurrentFolder';

beforeEach(() => sessionStorage.clear());

test('only the first node opens at the given folder, and each returns to its own', async () => {
  const { folder, currentPath, handleNodeSelected } = useCurrentFolder('/backup');
  const paths = [];
  for (const id of ['1', '1', '2', '1']) {
    handleNodeSelected({ id });
    await nextTick();
    paths.push(currentPath.value);
  }
  expect(paths).toEqual(['/backup', '/backup', '/', '/backup']);
  expect(JSON.parse(sessionStorage.getItem('file_mgr_state_1')!)).toEqual(folder.value);
});

test.each([
  ['{"nodeId":"1","path":"/www"}', '/www'],
  ['{"nodeId":"2","path":"/www"}', '/'],
  ['{', '/'],
])('with a blank folder given and the record %s, a node opens at %s', (record, path) => {
  sessionStorage.setItem('file_mgr_state_1', record);
  const { currentPath, handleNodeSelected } = useCurrentFolder('  ');
  handleNodeSelected({ id: '1' });
  expect(currentPath.value).toBe(path);
});
