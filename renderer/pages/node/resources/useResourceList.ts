import { ref, shallowReactive } from 'vue';
import { usePagedList } from '@/composables/usePagedList';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';

export interface ResourceListOptions<Row> {
  searchFields: (row: Row) => unknown[];
  /** Before the reason in the toast of a failed load. */
  loadErrorPrefix?: string;
}

export type ResourceList<Row> = ReturnType<typeof useResourceList<Row>>;

/** The images, networks or volumes of the picked node; `ResourceListFrame` shows them. */
export function useResourceList<Row>(
  read: (nodeId: string) => Promise<Row[]>,
  { searchFields, loadErrorPrefix = '' }: ResourceListOptions<Row>,
) {
  const nodeId = ref('');
  const source = useRemote(() => nodeId.value, read, {
    manual: true,
    clearOnFailure: true,
    onFailure: (reason) => toast.error(loadErrorPrefix + reason),
  });
  const keyword = ref('');
  const rows = usePagedList(() => source.data.value, {
    size: 50,
    search: { keyword, fields: searchFields, untrimmed: true },
  });

  /** The picker reports the same node again after its own refresh, which reloads the list too. */
  function selectNode(id: string) {
    nodeId.value = id;
    rows.page.value = 1;
    void source.load();
  }

  /** The state of a dialog, which stays with the node and the row that it was opened for. */
  function newDialog() {
    const dialog = shallowReactive({
      shown: false,
      nodeId: '',
      row: undefined as Row | undefined,
      open: (row?: Row): void => void Object.assign(dialog, { shown: true, nodeId: nodeId.value, row }),
    });
    return dialog;
  }

  return { nodeId, keyword, source, rows, load: source.load, selectNode, newDialog };
}
