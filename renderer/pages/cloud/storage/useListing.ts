import { computed, ref, shallowReactive, watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';
import type { StorageFolder } from './entries';
import type { Store } from './stores';

export type FolderListing = ReturnType<typeof useListing>;

/** The entries of a folder, or of one of its pages where the server pages. */
export function useListing(store: Store, folderOf: () => StorageFolder | undefined) {
  /** Entry n starts page n + 1. */
  let tokens: (string | undefined)[] = [undefined];
  let wantedPage = 1;
  /** Counts the reads that begin at the first page; one in the background is none. */
  const starts = ref(0);
  const changes = shallowReactive(new Set<Promise<unknown>>());

  function startOver() {
    tokens = [undefined];
    wantedPage = 1;
    starts.value++;
  }
  // Before `useRemote`, whose own watcher then reads the first page.
  watch(
    () => JSON.stringify(folderOf()),
    () => {
      startOver();
      changes.clear();
    },
    { flush: 'sync' },
  );

  // The number travels with the rows, so that a page that fails to arrive leaves both as they were.
  const read = async (folder: StorageFolder, page = wantedPage) => ({
    ...(await store.requests.list(folder, tokens[page - 1])),
    page,
  });
  const remote = useRemote(folderOf, read, {
    failed: store.listFailed,
    clearOnFailure: store.clearOnFailure,
    onFailure: toast.error,
  });
  watch(
    remote.data,
    (listed) => {
      if (listed?.nextToken && listed.page === tokens.length) tokens.push(listed.nextToken);
    },
    { flush: 'sync' },
  );

  function turnTo(page: number) {
    wantedPage = page;
    return remote.load();
  }

  function refresh() {
    startOver();
    if (store.paging === 'server') remote.clear();
    return remote.load();
  }

  const isShown = (folder: StorageFolder) => JSON.stringify(folder) === JSON.stringify(folderOf());

  /** Waits for a request that changes a folder, and lists that folder again if it is still the one shown. */
  async function followChange(folder: StorageFolder, request: Promise<unknown>, showsLoading?: boolean) {
    if (showsLoading && isShown(folder)) changes.add(request);
    await request.finally(() => changes.delete(request));
    if (isShown(folder)) void refresh();
  }

  return {
    source: { ...remote, loading: computed(() => remote.loading.value || changes.size > 0) },
    entries: computed(() => remote.data.value?.entries ?? []),
    page: computed(() => remote.data.value?.page ?? 1),
    starts,
    hasMore: computed(() => Boolean(remote.data.value?.nextToken)),
    turnTo,
    refresh,
    followChange,
  };
}
