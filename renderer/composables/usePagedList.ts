import { computed, ref, watch } from 'vue';

/** One page of a long list; `ListPager` turns the pages. */
export function usePagedList<Item>(items: () => readonly Item[], initialSize = 20) {
  const page = ref(1);
  const size = ref(initialSize);
  const total = computed(() => items().length);
  const shown = computed(() => items().slice((page.value - 1) * size.value, page.value * size.value));

  // A list that became shorter must not leave the operator on an empty page.
  watch([total, size], () => {
    page.value = Math.min(page.value, Math.max(1, Math.ceil(total.value / size.value)));
  });

  return { page, size, total, shown };
}
