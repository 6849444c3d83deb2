import { event, eventEnd, request } from './declare';

export const NODE_TYPE = { general: 1, monitor: 2, edge: 3, virtual: 4 } as const;
/** As a record holds it. */
export type NodeType = `${(typeof NODE_TYPE)[keyof typeof NODE_TYPE]}`;

export interface NodeRecord {
  id: number;
  remark: string;
  type: NodeType;
  /** "host:port" of the node's agent. */
  address: string;
  updatedAt: string;
  version: string;
}

export type NodeBrief = Pick<NodeRecord, 'id' | 'type' | 'address' | 'remark'>;

/** What a node's agent is installed with; all texts but the name are PEM. */
export interface NodeCertBundle {
  nodeId: number;
  /** The name or address that the certificate stands for. */
  hostname: string;
  caCert: string;
  nodeCert: string;
  nodeKey: string;
}

/** How long the authority behind every certificate of the fleet is still valid. */
export interface AuthorityExpiry {
  notAfter: Date;
  /** With a fraction; 0 or less once expired. */
  remainingHours: number;
  isExpired: boolean;
}

export const node = {
  nodeList: request<() => NodeRecord[]>('node:list'),
  nodeTypes: request<() => NodeBrief[]>('node:types'),
  nodeGet: request<(id: number) => NodeRecord | null>('node:get'),
  /** The IP addresses at which this console may reach a node: a name can have several. */
  nodeAddresses: request<(id: number) => string[]>('node:addresses'),
  nodeAdd:
    request<(node: Pick<NodeRecord, 'id' | 'type' | 'address'> & { remark?: string }) => NodeRecord>(
      'node:add',
    ),
  nodeUpdate:
    request<(change: { id: number; field: 'remark' | 'type' | 'address'; value: string }) => NodeRecord>(
      'node:update',
    ),
  nodeDelete: request<(id: number) => { success: true }>('node:delete'),
  nodeRegenCA: request<() => { success: true }>('node:regenCA'),
  nodeCaExpiry: request<() => AuthorityExpiry>('node:caExpiry'),
  nodeGetCert: request<(id: number) => NodeCertBundle>('node:getCert'),
  /** Nodes were added, changed or deleted, here or by the sync: read them again. */
  nodeOnChanged: event<() => void>('node:changed'),
  nodeOffChanged: eventEnd('node:changed'),
};
