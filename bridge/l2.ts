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
  'l2:status': request<() => { configured: boolean }>(),
  'l2:getConfig': request<() => L2Status>(),
  'l2:saveConfig': request<(config: Omit<L2Config, 'updatedAt'>) => { configured: true } & L2Config>(),
  'l2:clear': request<() => { success: true }>(),
  'l2:http': request<(options?: HttpForwardOptions) => TransportResult>(),
  'l2:getCert': request<() => ServerCertBundle>(),
  /** Replaces an edge site's content by a zip file; returns the task's id. */
  'l2:uploadContent': request<(content: { siteId: number; filePath: string }) => string>(),
  /** Tells nodes where to report; returns the task's id. */
  'l2:batchDeployConfig': request<(nodes: { nodeIds: (number | string)[] }) => string>(),
  'l2:selectZip': request<() => { canceled: boolean; filePaths: string[] }>(),
};
