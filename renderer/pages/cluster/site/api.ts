import { l2 } from '@/lib/agent';

export interface EdgeNodeSyncState {
  node_id: string | number;
  /** "idle", "syncing", "timeout" or "failed". */
  status: string;
  /** The version of the configuration that the node has. */
  config_version: number;
  last_seen?: string;
  error?: string;
}

export async function listSyncStates(): Promise<EdgeNodeSyncState[]> {
  const states = await l2().get<unknown>('/caddy/sync-status', '获取同步状态失败');
  return Array.isArray(states) ? states.filter(Boolean) : [];
}
