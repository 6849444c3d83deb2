import { agent, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';

export interface ImageRecord {
  id: string;
  name: string;
  tag: string;
  tags?: string[] | null;
  sizeLabel: string;
  /** How many containers use it; negative when the agent does not know. */
  containers: number;
  /** Seconds since 1970. */
  created?: number;
}

export interface PruneResult {
  count: number;
  spaceLabel: string;
}

export interface NetworkRecord {
  id: string;
  name: string;
  driver?: string;
  subnet?: string;
  gateway?: string;
  containers?: number;
  ipv4?: boolean;
  internal?: boolean;
  created?: string;
}

export interface VolumeRecord {
  name: string;
  driver: string;
  mountpoint: string;
  /** How many containers refer to it; negative when the agent does not know. */
  refCount: number;
  /** In bytes; negative when the agent does not know. */
  size: number;
  createdAt?: string;
}

const SHORT = 15_000;
const LONG = 30_000;

/** The two error messages for a failure without one: when the agent refused, and when no reply came. */
const failing = (timeout: number, refused: string, failed = '请求被控节点失败'): RequestOptions => ({
  timeout,
  failed,
  refused,
});

const forcing = (force: boolean) => (force ? '?force=true' : '');

async function list<Row>(nodeId: string, kind: 'images' | 'networks' | 'volumes', refused: string) {
  const data = await agent(nodeId).get<Record<string, Row[] | null> | null>(
    `/${kind}`,
    failing(SHORT, refused),
  );
  return data?.[kind] ?? [];
}

export const listImages = (nodeId: string) => list<ImageRecord>(nodeId, 'images', '获取镜像列表失败');

/** Returns the id of the node's task. */
export async function pullImage(nodeId: string, ref: string, useMirror: boolean): Promise<string> {
  const task = await agent(nodeId).post<{ taskId?: string } | null>(
    '/images/pull',
    { ref, useMirror },
    failing(LONG, '创建拉取镜像任务失败', '创建拉取镜像任务时发生错误'),
  );
  if (!task?.taskId) throw new Error('未返回任务ID');
  return task.taskId;
}

export const pruneImages = (nodeId: string) =>
  agent(nodeId).post<PruneResult>('/images/prune', undefined, { timeout: LONG, failed: '清理悬空镜像失败' });

/** Returns the agent's message, if it has one. */
export async function deleteImage(nodeId: string, id: string, force: boolean) {
  // An agent may look for the id in the path as it came, where the colon of "sha256:…" may stand.
  const target = path`/images/${id}`.replaceAll('%3A', ':') + forcing(force);
  return (await agent(nodeId).reply('DELETE', target, failing(SHORT, '删除镜像失败'))).message;
}

export const listNetworks = (nodeId: string) => list<NetworkRecord>(nodeId, 'networks', '获取网络列表失败');

export const createNetwork = (nodeId: string, name: string) =>
  agent(nodeId).post('/networks', { name }, { timeout: LONG, failed: '创建网络失败' });

export const deleteNetwork = (nodeId: string, id: string) =>
  agent(nodeId).delete(path`/networks/${id}`, { timeout: SHORT, failed: '删除网络失败' });

export const listVolumes = (nodeId: string) => list<VolumeRecord>(nodeId, 'volumes', '获取存储卷列表失败');

export const createVolume = (nodeId: string, name: string) =>
  agent(nodeId).post('/volumes', { name }, { timeout: LONG, failed: '创建存储卷失败' });

export const deleteVolume = (nodeId: string, name: string, force: boolean) =>
  agent(nodeId).delete(path`/volumes/${name}` + forcing(force), { timeout: SHORT, failed: '删除存储卷失败' });
