import { computed, ref, watch, type Ref, type WatchSource } from 'vue';

export interface PagedListOptions<Item> {
  size?: number;
  /** Keeps the items with a field that contains the keyword, whatever its case. A new keyword returns to page 1. */
  search?: {
    keyword: Ref<string>;
    fields: (item: Item) => unknown[];
    /** Blanks around the keyword count as part of it. */
    untrimmed?: boolean;
  };
  /** Returns to page 1 when this changes: the list's owner, or its data for every reload. */
  resetOn?: WatchSource;
}

export type PagedList<Item> = ReturnType<typeof usePagedList<Item>>;

/** One page of a long list; `ListTable` or `ListPager` turns the pages. */
export function usePagedList<Item>(
  items: () => readonly Item[] | undefined,
  { size: initialSize = 20, search, resetOn = () => null }: PagedListOptions<Item> = {},
) {
  const page = ref(1);
  const size = ref(initialSize);
  const keyword = computed(() => {
    const text = search?.keyword.value.toLowerCase() ?? '';
    return search?.untrimmed ? text : text.trim();
  });

  const found = computed(() => {
    const all = items() ?? [];
    const wanted = keyword.value;
    if (!search || !wanted) return all;
    const matches = (field: unknown) =>
      String(field ?? '')
        .toLowerCase()
        .includes(wanted);
    return all.filter((item) => search.fields(item).some(matches));
  });
  const total = computed(() => found.value.length);
  const shown = computed(() => found.value.slice((page.value - 1) * size.value, page.value * size.value));

  watch([keyword, resetOn], () => (page.value = 1));
  // A list that became shorter must not leave the operator on an empty page.
  watch([total, size], () => {
    page.value = Math.min(page.value, Math.max(1, Math.ceil(total.value / size.value)));
  });

  return { page, size, total, found, shown, searching: computed(() => keyword.value !== '') };
}
