import { computed, ref, watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import type { DnsProvider } from '@/features/dns/providers';
import type { DnsOwner } from '@/features/dns/requests';
import { toast } from '@/lib/feedback';

export const lastPageOf = (total: number, pageSize: number) => Math.max(1, Math.ceil(total / pageSize));

export type DnsRecords = ReturnType<typeof useDnsRecords>;

/** One page of a domain's records, with the keyword. Another owner starts on page 1 without a keyword. */
export function useDnsRecords({ requests, listing }: DnsProvider, ownerOf: () => DnsOwner | undefined) {
  const isNumbered = listing === 'numbered';
  const page = ref(1);
  const keyword = ref('');

  function startOver() {
    page.value = 1;
    keyword.value = '';
  }
  // Before `useRemote`, whose own watcher then reads with these values.
  watch(() => JSON.stringify(ownerOf()), startOver, { flush: 'sync' });

  async function read(owner: DnsOwner, wanted = page.value): ReturnType<typeof requests.list> {
    const result = await requests.list(owner, wanted, keyword.value);
    const lastPage = lastPageOf(result.total, result.pageSize);
    return isNumbered && wanted > lastPage ? read(owner, lastPage) : result;
  }

  const source = useRemote(ownerOf, read, {
    failed: '获取解析记录失败',
    clearOnFailure: true,
    onFailure: toast.error,
  });
  watch(source.data, (result) => result && (page.value = result.page), { flush: 'sync' });

  const loaded = computed(() => source.data.value?.records ?? []);
  const filter = computed(() => (isNumbered ? keyword.value.toLowerCase() : ''));
  const rows = computed(() =>
    loaded.value.filter(({ host, value, type }) =>
      [host, value, type].some((text) =>
        String(text ?? '')
          .toLowerCase()
          .includes(filter.value),
      ),
    ),
  );
  const total = computed(() => (filter.value ? rows.value.length : (source.data.value?.total ?? 0)));

  function turnTo(number: number) {
    page.value = number;
    if (isNumbered) keyword.value = '';
    return source.load();
  }

  async function search(text: string) {
    keyword.value = text;
    if (!isNumbered) await turnTo(1);
  }

  function refresh() {
    startOver();
    return source.load();
  }

  return { source, page, keyword, loaded, rows, total, turnTo, search, refresh };
}
