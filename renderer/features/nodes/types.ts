import { NODE_TYPE } from '@bridge/node';
import type { ComponentType } from '@bridge/version';
import type { TagInfo } from '@/lib/tags';

export interface NodeTypeInfo extends TagInfo {
  /** The agent's program, as published versions and install scripts call it. */
  program: ComponentType;
  /** Where the agent listens when an address of old names no port. */
  port: number;
  directory: string;
}

const NODE_TYPES: Record<string, NodeTypeInfo | undefined> = {
  [NODE_TYPE.general]: {
    label: '通用被控',
    tag: 'success',
    program: 'node',
    port: 3008,
    directory: '/opt/kvr',
  },
  [NODE_TYPE.monitor]: {
    label: '监控节点',
    tag: 'info',
    program: 'monitor',
    port: 8333,
    directory: '/opt/kvr',
  },
  [NODE_TYPE.edge]: { label: 'qel套件', tag: 'warning', program: 'qel', port: 3008, directory: '/opt/kvr' },
  [NODE_TYPE.virtual]: {
    label: '虚拟化节点',
    tag: 'primary',
    program: 'vmnode',
    port: 3009,
    directory: '/opt/kvr-vm',
  },
};

const UNKNOWN: NodeTypeInfo = { ...NODE_TYPES[NODE_TYPE.general]!, label: '未知类型', tag: 'info' };

/** A type that this version does not know is served like the general one. */
export const nodeType = (type: string | number): NodeTypeInfo => NODE_TYPES[type] ?? UNKNOWN;
export const isKnownNodeType = (type: string | number) => Object.hasOwn(NODE_TYPES, type);

/** Every type in the order in which they are offered. */
export const NODE_TYPE_OPTIONS = Object.entries(NODE_TYPES).map(([value, type]) => ({
  value,
  label: type!.label,
}));

/** Opens the node list's form for a new node. */
export const addNodePath = (type: number = NODE_TYPE.general) => `/node/list?add=${type}`;
