import { getClientCert } from '../certificate/authority';
import { positiveInt } from '../core/checks';
import { database } from '../core/database';
import type { Peer } from './exchange';

export const checkNodeId = (value: unknown) => positiveInt(value, 'nodeId 必须为正整数', '缺少参数 nodeId');

/** As read at one revision of the database: looking one up takes half as long as the request that needs it. */
let addresses = new Map<number, string>();
let readAt = -1;

/** host:port of a registered node. */
export function resolveNodeAddress(nodeId: number): string {
  if (readAt !== database.revision) {
    const nodes = database.findAll<{ id: number; address: string }>('nodes');
    addresses = new Map(nodes.map(({ id, address }) => [id, address]));
    readAt = database.revision;
  }
  const address = addresses.get(nodeId);
  if (!address) throw new Error(`节点 ${nodeId} 不存在或无地址`);
  return address;
}

export async function nodePeer(nodeId: number): Promise<Peer> {
  return { address: resolveNodeAddress(nodeId), identity: await getClientCert() };
}
