import { nextTick, ref } from 'vue';
import { expect, test } from 'vitest';
import { usePagedList } from './usePagedList';

test('a list that loses its last page shows the page before it', async () => {
  const items = ref(Array.from({ length: 21 }, (_, index) => index));
  const { page, shown } = usePagedList(() => items.value);
  page.value = 2;
  expect(shown.value).toEqual([20]);

  items.value.pop();
  await nextTick();
  expect(page.value).toBe(1);
  expect(shown.value).toHaveLength(20);
});
