import { agent, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';

/** The reply as it came: this path has no envelope. */
export const requestVersion = (nodeId: number, options: string | RequestOptions) =>
  agent(nodeId).raw('GET', '/version', options);

/** Sizes in megabytes. */
export interface DiskPartition {
  mountpoint: string;
  device: string;
  fstype: string;
  used_percent: number;
  used_mb: number;
  total_mb: number;
}

export async function listPartitions(nodeId: string): Promise<DiskPartition[]> {
  const reply = await agent(nodeId).get<{ disks?: DiskPartition[] }>('/system/disks', {
    timeout: 15_000,
  });
  return Array.isArray(reply?.disks) ? reply.disks : [];
}

/** Saves a file of a node's data folder into the downloads folder. Returns the id of a task of the desktop. */
export const downloadFile = (folder: { nodeId: string; path: string }, name: string) =>
  api.downloadNodeFile({
    nodeId: folder.nodeId,
    path: path`/file/download?path=${folder.path}&name=${name}&type=file`,
    filename: name,
  });
