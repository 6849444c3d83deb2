import { splitAddress } from '@bridge/address';
import type { NodeRecord } from '@bridge/node';
import { useServerCertificate } from '@/features/installation/useServerCertificate';
import { nodeType } from '@/features/nodes/types';

/** Where a node's agent is reached, and which program serves it. */
export function nodeAgent({ address, type }: NodeRecord) {
  const { port: usual, ...kind } = nodeType(type);
  const { host, port = String(usual) } = splitAddress(address);
  return { ...kind, host, port };
}

export const useNodeCertificate = (nodeId: () => number) =>
  useServerCertificate(nodeId, async (id) => {
    const { nodeCert, nodeKey, caCert } = await api.nodeGetCert(id);
    return { cert: nodeCert, key: nodeKey, caCert };
  });
