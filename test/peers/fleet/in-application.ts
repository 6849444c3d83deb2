import type { Page } from 'playwright-core';
import type { NodeType } from '@bridge/node';
import { freePort } from '../port';
import { startPeer, type FleetPeer, type PeerCertificate } from './peer';

export interface NodeOptions {
  type?: NodeType;
  remark?: string;
}

/** Peers for a running console, registered through its own requests as an operator does it. */
export function fleetOf(page: Page, host = '127.0.0.1') {
  const peers: FleetPeer[] = [];
  /** It names the host, which is the same for all nodes here, and a new one takes seconds. */
  let nodeCertificate: PeerCertificate | undefined;

  async function started(peer: Promise<FleetPeer>): Promise<FleetPeer> {
    peers.push(await peer);
    return peer;
  }

  return {
    /** Registers a node, or finds the one that has the id, and starts its agent. */
    async startNode(id: number, { type = '1', remark = '' }: NodeOptions = {}): Promise<FleetPeer> {
      const port = await freePort();
      const address = `${host}:${port}`;
      await page.evaluate(
        async (node) =>
          (await api.nodeGet(node.id))
            ? api.nodeUpdate({ id: node.id, field: 'address', value: node.address })
            : api.nodeAdd(node),
        { id, type, address, remark },
      );
      nodeCertificate ??= await page.evaluate((id) => api.nodeGetCert(id), id);
      return started(startPeer('node', nodeCertificate, { port }));
    },
    async startL2(): Promise<FleetPeer> {
      const port = await freePort();
      const certificate = await page.evaluate(
        async (config) => {
          await api.l2SaveConfig(config);
          return api.l2GetCert();
        },
        { host, mtlsPort: port, agentPort: port },
      );
      return started(startPeer('l2', certificate, { port }));
    },
    stop: () => Promise.all(peers.map((peer) => peer.stop())),
  };
}
