import { watch } from 'vue';
import { useRemote, type RemoteOptions } from '@/composables/useRemote';
import type { InstanceRef } from '@/features/virt/types';
import type { TabProps } from './types';

/** What a tab reads by itself: when it is first shown, and again with every new detail. */
export function useTabData<Data>(
  props: TabProps,
  read: (instance: InstanceRef) => Promise<Data>,
  options?: RemoteOptions,
) {
  const remote = useRemote(() => props.instance, read, { clearOnFailure: true, ...options });
  watch(() => props.detail, remote.load);
  return remote;
}
