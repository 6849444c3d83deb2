import { agent } from '@/lib/agent';
import { path } from '@/lib/path';

export interface ContainerStats {
  running: boolean;
  /** May exceed 100. */
  cpuPercent: number;
  /** Bytes. */
  memUsage: number;
  /** Bytes; 0 when unlimited. */
  memLimit: number;
  memPercent: number;
}

export const readContainerStats = (nodeId: string, name: string) =>
  agent(nodeId).get<ContainerStats>(path`/containers/${name}/stats`, { timeout: 15_000 });
