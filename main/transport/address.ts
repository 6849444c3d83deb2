import { getClientCert } from '../certificate/authority';
import { positiveInt } from '../checks';
import { database } from '../database';
import type { Peer } from './exchange';

export const checkNodeId = (value: unknown) => positiveInt(value, 'nodeId 必须为正整数', '缺少参数 nodeId');

/** host:port of a registered node. */
export function resolveNodeAddress(nodeId: number): string {
  const address = database.findById<{ address: string }>('nodes', nodeId)?.address;
  if (!address) throw new Error(`节点 ${nodeId} 不存在或无地址`);
  return address;
}

export async function nodePeer(nodeId: number): Promise<Peer> {
  return { address: resolveNodeAddress(nodeId), identity: await getClientCert() };
}
