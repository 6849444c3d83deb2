import { computed, ref, watch, type WatchSource } from 'vue';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';
import { PAGE_SIZE, type ServerPage } from './api';

const REFRESH_INTERVAL = 30_000;

/** A part of the monitor: read now and every 30 s, each failure a toast that begins with `prefix`. */
export function useRefreshed<Data>(
  read: () => Promise<Data>,
  prefix: string,
  { clearOnFailure = false } = {},
) {
  const remote = useRemote(read, { clearOnFailure, onFailure: (reason) => toast.error(prefix + reason) });
  // A silent L2 master times out just after the next turn, which must not discard that failure.
  usePoll(() => remote.loading.value || remote.load(), REFRESH_INTERVAL).start();
  return remote;
}

/** The same for a list that the L2 master pages. A change of `filter` returns to page 1. */
export function useRefreshedPages<Row>(
  read: (page: number) => Promise<ServerPage<Row>>,
  prefix: string,
  filter: WatchSource = () => null,
) {
  const page = ref(1);
  const source = useRefreshed(() => read(page.value), prefix, { clearOnFailure: true });

  watch(filter, () => (page.value = 1), { flush: 'sync' });
  watch([page, filter], source.load);
  // A list that became shorter must not leave the operator on an empty page without a pager.
  watch(source.data, (listed) => {
    if (listed) page.value = Math.min(page.value, Math.max(1, Math.ceil(listed.total / PAGE_SIZE)));
  });

  return {
    source,
    page,
    rows: computed(() => source.data.value?.rows ?? []),
    total: computed(() => source.data.value?.total ?? 0),
  };
}
