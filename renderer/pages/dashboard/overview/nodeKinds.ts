import { faCubes, faEye, faNetworkWired, faTerminal } from '@fortawesome/free-solid-svg-icons';

/** The types of nodes as the overview names them. */
export const NODE_KINDS = [
  { type: 1, title: '被控节点', label: '被控', icon: faTerminal },
  { type: 2, title: '监控节点', label: '监控', icon: faEye },
  { type: 3, title: 'qel套件', label: 'qel套件', icon: faNetworkWired },
  { type: 4, title: '虚拟化节点', label: '虚拟化', icon: faCubes },
];

export const kindLabel = (type: number) => NODE_KINDS.find((kind) => kind.type === type)?.label ?? '未知';
