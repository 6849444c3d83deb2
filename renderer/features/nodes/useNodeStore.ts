import { createEventHook } from '@vueuse/core';
import { defineStore } from 'pinia';
import { reactive, ref, shallowRef } from 'vue';
import type { NodeBrief, NodeRecord } from '@bridge/node';
import { useBridgeEvent } from '@/composables/useBridgeEvent';
import { cleanIpcError, toast } from '@/lib/feedback';
import { isKnownNodeType, nodeType } from './types';

/** A node as pickers offer it. */
export interface NodeOption {
  id: string;
  /** One of `NODE_TYPE`, or one that a later version added. */
  type: number;
  /** "host:port" of its agent. */
  address: string;
  remark: string;
  name: string;
}

function toNodeOption({ id, type, address, remark }: NodeBrief): NodeOption {
  return {
    id: String(id),
    type: Number.parseInt(type, 10),
    address,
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

/** Another address or type behind an id is another server, and what was read from one or typed for it goes with it. */
export const serverOf = ({ id, type, address }: NodeOption | NodeRecord) => `${id} ${type} ${address}`;

/** The window's node list, which follows every change, and the node last chosen for each set of node types. */
export const useNodeStore = defineStore('node', () => {
  const nodes = shallowRef<NodeOption[]>([]);
  const selectedNodeIds = reactive<Record<string, string>>({});
  const loading = ref(false);
  const serverGone = createEventHook<NodeOption>();
  /** The newest reading of the list; none after a failure. The main process answers in order. */
  let newest: Promise<void> | undefined;

  async function take(reading: Promise<NodeOption[] | undefined>) {
    const list = await reading;
    if (!list) return;
    const former = nodes.value;
    nodes.value = list;
    const servers = new Set(list.map(serverOf));
    for (const node of former) if (!servers.has(serverOf(node))) void serverGone.trigger(node);
  }

  function read(): Promise<void> {
    const own = take(readNodeOptions()).catch((failure) => {
      if (newest === own) newest = undefined;
      throw failure;
    });
    return (newest = own);
  }
  useBridgeEvent(api.nodeOnChanged, () => {
    read().catch((failure) => toast.error(`获取节点列表失败: ${cleanIpcError(failure, '请求失败')}`));
  });

  async function load(reading: Promise<void>) {
    loading.value = true;
    try {
      await reading;
    } finally {
      loading.value = false;
    }
  }

  const fetchNodes = async () => (newest && nodes.value.length ? newest : load(newest ?? read()));
  const refreshNodes = () => load(read());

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

  const nameOf = (nodeId: string) => nodes.value.find(({ id }) => id === nodeId)?.name ?? `节点 ${nodeId}`;

  return {
    nodes,
    nameOf,
    selectedNodeIds,
    loading,
    fetchNodes,
    refreshNodes,
    setNodeId,
    initSelectedIds,
    getNodesByType,
    /** Follows nodes that have been deleted, or have got another address or type. */
    onServerGone: serverGone.on,
  };
});
