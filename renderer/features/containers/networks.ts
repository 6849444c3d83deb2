import type { ContainerInspectRecord, ContainerRecord } from './types';

/** A container in one of these can be in no other network. */
const isExclusive = (network: string) => /^(?:host|none|container:.*)$/.test(network);

/** The one network that a container created from these settings is in. */
function networkOf({ network, networkMode = '' }: Pick<ContainerInspectRecord, 'network' | 'networkMode'>) {
  if (isExclusive(networkMode)) return networkMode;
  return network || networkMode.replace(/^(?:default)?$/, 'bridge');
}

/**
 * An update creates the container anew, with the one network of its settings. Returns what the question before it says
 * of the others. `container` is its entry in the node's list, where a stopped one has no networks.
 */
export function networkLoss(
  container: ContainerRecord | undefined,
  settings: Pick<ContainerInspectRecord, 'network' | 'networkMode'>,
): string {
  const kept = networkOf(settings);
  const joined = Object.keys(container?.ips ?? {});
  if (!joined.length && !isExclusive(kept))
    return `未能读取容器当前的网络：更新后只连接 ${kept}，如果还连接了其他网络，需要重新连接。`;
  const lost = joined.filter((name) => name !== kept);
  return lost.length
    ? `更新后容器只连接网络 ${kept}，与 ${lost.join('、')} 的连接会断开，需要时请重新连接。`
    : '';
}
