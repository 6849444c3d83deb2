import type { Page } from 'playwright-core';
import type { Api } from '@bridge/api';
import type { NodeType } from '@bridge/node';
import { freePort } from '../port';
import { startPeer, type FleetPeer, type PeerCertificate } from './peer';

const HOST = '127.0.0.1';

type Method = {
  [M in keyof Api]: Api[M] extends (...args: never[]) => Promise<unknown> ? M : never;
}[keyof Api];

/** Calls the bridge from a window's page. */
export function ask<M extends Method>(page: Page, method: M, ...args: Parameters<Api[M]>) {
  return page.evaluate(
    ([name, values]) => {
      const { api } = globalThis as unknown as { api: Record<string, (...values: unknown[]) => unknown> };
      return api[name]!(...values);
    },
    [method, args] as const,
  ) as ReturnType<Api[M]>;
}

export interface NodeOptions {
  type?: NodeType;
  remark?: string;
}

/** Peers for a running console, registered through its own requests as an operator does it. */
export function fleetOf(page: Page) {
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
      const address = `${HOST}:${port}`;
      if (await ask(page, 'nodeGet', id))
        await ask(page, 'nodeUpdate', { id, field: 'address', value: address });
      else await ask(page, 'nodeAdd', { id, type, address, remark });
      nodeCertificate ??= await ask(page, 'nodeGetCert', id);
      return started(startPeer('node', nodeCertificate, { port }));
    },
    async startL2(): Promise<FleetPeer> {
      const port = await freePort();
      await ask(page, 'l2SaveConfig', { host: HOST, mtlsPort: port, agentPort: port });
      return started(startPeer('l2', await ask(page, 'l2GetCert'), { port }));
    },
    stop: () => Promise.all(peers.map((peer) => peer.stop())),
  };
}
