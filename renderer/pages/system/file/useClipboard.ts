import { defineStore } from 'pinia';
import { ref, shallowRef } from 'vue';
import { useNodeStore } from '@/features/nodes/useNodeStore';
import { sourceFolder, type FileEntry } from './entries';

export interface ClipboardItem {
  id: number;
  nodeId: string;
  /** The folder that holds the entry. */
  path: string;
  name: string;
  type: string;
}

type Place = Pick<ClipboardItem, 'path' | 'name'>;
const placeKey = ({ path, name }: Place) => `${path}/${name}`;

/** The entries gathered for copying or moving, of all nodes, for as long as the window lives. */
export const useClipboard = defineStore('file-clipboard', () => {
  const items = shallowRef<ClipboardItem[]>([]);
  const overwrite = ref(false);
  let lastId = 0;

  const itemsOf = (nodeId: string) => items.value.filter((item) => item.nodeId === nodeId);

  function itemsAt(nodeId: string, places: Place[]): ClipboardItem[] {
    const wanted = new Set(places.map(placeKey));
    return itemsOf(nodeId).filter((item) => wanted.has(placeKey(item)));
  }

  /** Returns how many of the entries were new. */
  function addItems(nodeId: string, entries: FileEntry[]): number {
    const known = new Set(itemsOf(nodeId).map(placeKey));
    const added = entries
      .map(({ relativePath, name, type }) => ({
        path: sourceFolder(relativePath),
        name,
        type: type || 'file',
      }))
      .filter((entry) => !known.has(placeKey(entry)))
      .map((entry) => ({ id: ++lastId, nodeId, ...entry }));
    items.value = [...items.value, ...added];
    return added.length;
  }

  /** Returns how many entries were removed. */
  function removeByIds(ids: number[]): number {
    const before = items.value.length;
    const removed = new Set(ids);
    items.value = items.value.filter(({ id }) => !removed.has(id));
    return before - items.value.length;
  }

  const removeByNodeId = (nodeId: string) => removeByIds(itemsOf(nodeId).map(({ id }) => id));
  useNodeStore().onServerGone(({ id }) => removeByNodeId(id));
  const setOverwrite = (wanted: boolean) => void (overwrite.value = wanted);

  return { items, overwrite, itemsOf, itemsAt, addItems, removeByIds, removeByNodeId, setOverwrite };
});
