import { computed, ref, watch } from 'vue';
import type { NodeOption } from '@/features/nodes/useNodeStore';
import type { NodeFolder } from './entries';

const CACHE_KEY_PREFIX = 'file_mgr_state_';

function resolvePath(nodeId: string): string {
  try {
    const record = JSON.parse(sessionStorage.getItem(CACHE_KEY_PREFIX + nodeId) ?? '') as NodeFolder;
    return (record.nodeId === nodeId && record.path) || '/';
  } catch {
    return '/';
  }
}

function writeCache(folder: NodeFolder): void {
  if (!folder.nodeId) return;
  try {
    sessionStorage.setItem(CACHE_KEY_PREFIX + folder.nodeId, JSON.stringify(folder));
  } catch {
    // The node then starts at its root the next time.
  }
}

/** The node and folder on show. The first node opens at `initialPath`, if any; otherwise each returns to its last folder. */
export function useCurrentFolder(initialPath: string) {
  const currentNodeId = ref('');
  const currentPath = ref('/');
  /** One value, so that nobody sees the new node with the old node's folder. */
  const folder = computed<NodeFolder>(() => ({ nodeId: currentNodeId.value, path: currentPath.value }));
  watch(folder, writeCache);

  function handleNodeSelected({ id }: Pick<NodeOption, 'id'>) {
    if (id === currentNodeId.value) return;
    currentPath.value = !currentNodeId.value && initialPath.trim() ? initialPath : resolvePath(id);
    currentNodeId.value = id;
  }

  return { folder, currentPath, handleNodeSelected };
}
