import { computed, getCurrentScope, shallowRef, watch } from 'vue';
import { useRemote, type RemoteOptions } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';
import { safeParse } from '@/lib/json';
import { listSites, readSite } from '../api';
import type { SiteBackend } from '../backend';
import { formatDomains } from '../fields';
import type { SiteRecord } from '../types';
import { useApply } from '../useApply';
import { useBackendRead } from '../useBackendRead';
import type { OpenSite } from './openSite';

const formatSiteLabel = ({ id, domains }: SiteRecord) =>
  safeParse(domains) === undefined ? `#${id}` : `#${id} ${formatDomains(domains)}`;

interface SiteEditorOptions {
  /** The site that the address names. It is chosen once its back end's list has been read, whatever came of that. */
  initial: { backendId: string; siteId: string };
  onListFailure?: RemoteOptions['onFailure'];
}

export type SiteEditor<Site extends SiteRecord> = ReturnType<typeof useSiteEditor<Site>>;

/** The sites of a back end to choose from, the chosen one as the cards get it, and the apply state. */
export function useSiteEditor<Site extends SiteRecord>(
  backendOf: () => SiteBackend | undefined,
  { initial, onListFailure }: SiteEditorOptions,
) {
  // An id counts only together with its back end, so that it is never asked of another node.
  const chosen = shallowRef<{ backend: SiteBackend; id: number }>();
  watch(backendOf, () => (chosen.value = undefined), { flush: 'sync' });

  const apply = useApply(() => chosen.value?.backend);
  const record = useRemote(
    () => chosen.value,
    ({ backend, id }) => readSite<Site>(backend, id),
    { onFailure: toast.error },
  );

  function choose(id: number) {
    const backend = backendOf();
    if (!backend || !id) return;
    // The first choice reads the apply state by itself.
    if (chosen.value) void apply.refresh();
    chosen.value = { backend, id };
  }

  const choices = useBackendRead(
    backendOf,
    async (backend) =>
      (await listSites(backend)).map((site) => ({ value: site.id, label: formatSiteLabel(site) })),
    { onFailure: onListFailure },
  );
  watch(
    () => Boolean(choices.data.value || choices.error.value),
    () => backendOf()?.id === initial.backendId && choose(Number(initial.siteId)),
    { once: true },
  );

  function refresh() {
    if (choices.error.value) void choices.load();
    void record.load();
  }

  const scope = getCurrentScope();
  function handleCardSaved() {
    if (!scope?.active) return;
    void record.load();
    void apply.refresh();
  }

  const site = computed<OpenSite<Site> | undefined>(() => {
    const own = chosen.value;
    if (!own || !record.data.value) return undefined;
    return {
      backend: own.backend,
      record: record.data.value,
      saved(stored) {
        // Should the read fail, the cards still start from what is stored.
        if (own === chosen.value && record.data.value)
          record.data.value = { ...record.data.value, ...stored };
        handleCardSaved();
      },
    };
  });

  return {
    backend: computed(backendOf),
    siteId: computed(() => chosen.value?.id),
    choices,
    choose,
    record,
    refresh,
    site,
    apply,
    handleCardSaved,
  };
}
