/*
 * Lists the node types with their titles, short labels and icons, and finds a type's label.
 */
import { faCubes, faEye, faNetworkWired, faTerminal } from '@fortawesome/free-solid-svg-icons';
import { NODE_TYPE } from '@bridge/node';

/** The types of nodes as the overview names them. */
export const NODE_KINDS = [
  { type: NODE_TYPE.general, title: '被控节点', label: '被控', icon: faTerminal },
  { type: NODE_TYPE.monitor, title: '监控节点', label: '监控', icon: faEye },
  { type: NODE_TYPE.edge, title: 'qel套件', label: 'qel套件', icon: faNetworkWired },
  { type: NODE_TYPE.virtual, title: '虚拟化节点', label: '虚拟化', icon: faCubes },
];

/**
 * A type that is not in the list gets a label too, so callers needn't handle undefined.
 */
export const kindLabel = (type: number) => NODE_KINDS.find((kind) => kind.type === type)?.label ?? '未知';
