import { watch, type Ref } from 'vue';
import { useCloseOnOwnerChange } from '@/composables/useCloseOnOwnerChange';
import { useRemote, type RemoteOptions } from '@/composables/useRemote';

export interface ContainerProps {
  nodeId?: string;
  containerName?: string;
}

/** What a dialog reads about its container, anew at each opening. */
export function useContainerRead<Data>(
  shown: Ref<boolean>,
  props: ContainerProps,
  read: (nodeId: string, name: string) => Promise<Data>,
  options: RemoteOptions,
) {
  const { data, owner, error, loading, load, clear } = useRemote(
    () => (props.nodeId && props.containerName ? { nodeId: props.nodeId, name: props.containerName } : null),
    ({ nodeId, name }) => read(nodeId, name),
    { ...options, manual: true },
  );

  function reload() {
    clear();
    return load();
  }
  watch(shown, (isShown) => isShown && reload(), { immediate: true });
  useCloseOnOwnerChange(shown, () => owner.value);

  /** For the dialog's `closed`: the data stays while it fades out, and it may have been opened again by then. */
  const onClosed = () => shown.value || clear();

  return { data, owner, error, loading, reload, onClosed };
}
