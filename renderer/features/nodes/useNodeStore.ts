import { defineStore } from 'pinia';
import { reactive, ref, shallowRef } from 'vue';
import { type NodeBrief } from '@bridge/node';
import { isKnownNodeType, nodeType } from './types';

/** A node as pickers offer it. */
export interface NodeOption {
  id: string;
  /** One of `NODE_TYPE`, or one that a later version added. */
  type: number;
  remark: string;
  name: string;
}

function toNodeOption({ id, type, remark }: NodeBrief): NodeOption {
  return {
    id: String(id),
    type: Number.parseInt(type, 10),
    remark: remark ?? '',
    name: remark ? `${remark} (${id})` : `节点 ${id}`,
  };
}

/** Every registered node, read anew; undefined when the result is no list. */
export async function readNodeOptions(): Promise<NodeOption[] | undefined> {
  const rows = await api.nodeTypes();
  return Array.isArray(rows) ? rows.map(toNodeOption) : undefined;
}

/** One group a type that has nodes, in the order of the types; an unreadable type comes last. */
export function groupByType(nodes: readonly NodeOption[], otherLabel: string) {
  const types = [...new Set(nodes.map((node) => node.type))];
  const place = (type: number) => (Number.isNaN(type) ? Infinity : type);
  return types
    .sort((a, b) => place(a) - place(b))
    .map((type) => ({
      label: isKnownNodeType(type) ? nodeType(type).label : otherLabel,
      nodes: nodes.filter((node) => Object.is(node.type, type)),
    }));
}

/** Nodes as a group of an `el-select-v2`, which wants its groups, too, to have a value each. */
export const optionGroup = (label: string, nodes: readonly NodeOption[]) => ({
  label,
  value: `group ${label}`,
  options: nodes.map((node) => ({ value: node.id, label: node.name })),
});

const storageKey = (typeKey: string) => `selected_node_id_type_${typeKey}`;

/** The window's node list, read once, and the node last chosen for each set of node types. */
export const useNodeStore = defineStore('node', () => {
  const nodes = shallowRef<NodeOption[]>([]);
  const selectedNodeIds = reactive<Record<string, string>>({});
  const loading = ref(false);
  let reading: Promise<void> | undefined;

  async function read() {
    loading.value = true;
    try {
      nodes.value = (await readNodeOptions()) ?? nodes.value;
    } finally {
      loading.value = false;
      reading = undefined;
    }
  }

  async function fetchNodes(): Promise<void> {
    if (!nodes.value.length) await (reading ??= read());
  }

  async function refreshNodes(): Promise<void> {
    nodes.value = [];
    await (reading = read());
  }

  function setNodeId(typeKey: string, id: string) {
    selectedNodeIds[typeKey] = id;
    if (id) localStorage.setItem(storageKey(typeKey), id);
    else localStorage.removeItem(storageKey(typeKey));
  }

  function initSelectedIds(typeKey: string) {
    const remembered = localStorage.getItem(storageKey(typeKey));
    if (!selectedNodeIds[typeKey] && remembered) selectedNodeIds[typeKey] = remembered;
  }

  function getNodesByType(types: number | string | readonly (number | string)[]): NodeOption[] {
    const wanted = [types].flat().map((type) => Number.parseInt(String(type), 10));
    return nodes.value.filter((node) => wanted.includes(node.type));
  }

  return {
    nodes,
    selectedNodeIds,
    loading,
    fetchNodes,
    refreshNodes,
    setNodeId,
    initSelectedIds,
    getNodesByType,
  };
});
