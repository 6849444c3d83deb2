import { agent } from '@/lib/agent';
import { path } from '@/lib/path';
import type {
  ContainerCreateRequest,
  ContainerInspectRecord,
  ContainerRecord,
  ContainerStats,
} from './types';

const timeout = 15_000;

export async function listContainers(nodeId: string): Promise<ContainerRecord[]> {
  const data = await agent(nodeId).get<{ containers?: ContainerRecord[] | null } | undefined>('/containers', {
    timeout,
    failed: '获取容器列表失败',
  });
  return data?.containers ?? [];
}

export async function inspectContainer(
  nodeId: string,
  name: string,
  failed = '获取容器详情失败',
): Promise<ContainerInspectRecord> {
  const record = await agent(nodeId).get<ContainerInspectRecord | undefined>(
    path`/containers/${name}/inspect`,
    { timeout, failed },
  );
  if (!record) throw new Error(failed);
  return record;
}

/** Returns the id of the node's task, if the node named one. */
export async function createContainer(nodeId: string, request: ContainerCreateRequest, failed = '操作失败') {
  const data = await agent(nodeId).post<{ taskId?: string } | undefined>('/containers/create', request, {
    timeout: 30_000,
    failed,
  });
  return data?.taskId;
}

export const readContainerStats = (nodeId: string, name: string) =>
  agent(nodeId).get<ContainerStats>(path`/containers/${name}/stats`, { timeout });
