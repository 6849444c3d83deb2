import { watch } from 'vue';
import { useRemote, type RemoteOptions } from '@/composables/useRemote';
import type { SiteBackend } from './backend';

/** `useRemote` for a back end, which also starts over when the node picker reports the same node again. */
export function useBackendRead<Data>(
  backendOf: () => SiteBackend | undefined,
  read: (backend: SiteBackend) => Promise<Data>,
  options: RemoteOptions = {},
) {
  const remote = useRemote(backendOf, read, { clearOnFailure: true, ...options, manual: true });
  watch(
    backendOf,
    () => {
      remote.clear();
      void remote.load();
    },
    { immediate: true },
  );
  return remote;
}
