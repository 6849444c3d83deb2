/*
 * Checks that the page number stays valid as the list shrinks or the keyword changes, and which
 * items a keyword finds.
 */
import { expect, test } from 'vitest';
import { nextTick, ref } from 'vue';
import { usePagedList } from './usePagedList';

test('a list that loses its last page shows the page before it', async () => {
  const items = ref(Array.from({ length: 21 }, (_, index) => index));
  const { page, shown } = usePagedList(() => items.value);
  page.value = 2;
  expect(shown.value).toEqual([20]);

  // Twenty items fill exactly one page of the default size, so page 2 no longer exists.
  items.value.pop();
  await nextTick();
  expect(page.value).toBe(1);
  expect(shown.value).toHaveLength(20);
});

test('a keyword finds texts and numbers whatever their case, from the first page on', async () => {
  const processes = [
    { pid: 1203, name: 'alpha' },
    { pid: 10, name: 'Zeta', cmd: null },
    { pid: 2, name: 'web', cmd: '/usr/sbin/NGINX -g 12' },
  ];
  const keyword = ref('');
  const { page, found } = usePagedList(() => processes, {
    size: 1,
    search: { keyword, fields: ({ pid, name, cmd }) => [pid, name, cmd] },
  });
  page.value = 2;
  // The key 12 comes first, as integer keys do, and finds 1203 by its number and 2 by its command.
  // Its two matches would still fill page 2 at size 1, so only the reset explains page 1. A blank
  // keyword keeps everything, and the text null does not match the missing command.
  const cases = { 12: [1203, 2], ' ': [1203, 10, 2], nginx: [2], ' ZETA ': [10], null: [] };
  for (const [text, pids] of Object.entries(cases)) {
    keyword.value = text;
    await nextTick();
    expect([found.value.map(({ pid }) => pid), page.value], text).toEqual([pids, 1]);
  }
});
