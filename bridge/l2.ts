import { request } from './declare';
import type { HttpForwardOptions, TransportResult } from './transport';

/** Where the L2 master is. */
export interface L2Config {
  host: string;
  /** It answers the console here. */
  mtlsPort: number;
  /** It receives the nodes' reports here. */
  agentPort: number;
  /** ISO-8601, UTC. */
  updatedAt: string;
}

export type L2Status = { configured: false } | ({ configured: true } & L2Config);

/** What the L2 master needs to serve the console, as PEM. */
export interface ServerCertBundle {
  caCert: string;
  serverCert: string;
  serverKey: string;
}

export const l2 = {
  l2Status: request<() => { configured: boolean }>('l2:status'),
  l2GetConfig: request<() => L2Status>('l2:getConfig'),
  l2SaveConfig:
    request<(config: Omit<L2Config, 'updatedAt'>) => { configured: true } & L2Config>('l2:saveConfig'),
  l2Clear: request<() => { success: true }>('l2:clear'),
  l2Http: request<(options?: HttpForwardOptions) => TransportResult>('l2:http'),
  l2GetCert: request<() => ServerCertBundle>('l2:getCert'),
  /** Replaces an edge site's content by a zip file; returns the task's id. */
  l2UploadContent: request<(content: { siteId: number; filePath: string }) => string>('l2:uploadContent'),
  /** Has a node report to the L2 master with a new key. */
  l2LinkNode: request<(nodeId: number) => void>('l2:linkNode'),
  /** The same for many nodes, as a task; returns its id. */
  l2BatchDeployConfig: request<(nodes: { nodeIds: (number | string)[] }) => string>('l2:batchDeployConfig'),
  l2SelectZip: request<() => { canceled: boolean; filePaths: string[] }>('l2:selectZip'),
};
