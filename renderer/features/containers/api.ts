import { agent, isSuccess, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';
import { LEGACY_AGENT_LOGS_CLEAN_MESSAGE } from '@/lib/useAgentCompat';
import {
  isStoppable,
  type ContainerCreateRequest,
  type ContainerInspectRecord,
  type ContainerRecord,
  type ContainerStats,
  type ContainerUpdateRequest,
  type NodeContainer,
} from './types';

const timeout = 15_000;

export async function listContainers(nodeId: string): Promise<ContainerRecord[]> {
  const data = await agent(nodeId).get<{ containers?: ContainerRecord[] | null } | undefined>('/containers', {
    timeout,
    failed: '获取容器列表失败',
  });
  return data?.containers ?? [];
}

/** The container's entry in the node's list; nothing when the list cannot be read. */
export const findContainer = ({ nodeId, container }: NodeContainer) =>
  listContainers(nodeId)
    .then((records) => records.find(({ name }) => name === container))
    .catch(() => undefined);

/** Whether a container that does not run has to be stopped all the same. */
export async function canBeStopped(place: NodeContainer): Promise<boolean> {
  const record = await findContainer(place);
  return !!record && isStoppable(record);
}

export async function inspectContainer(
  nodeId: string,
  name: string,
  { failed = '获取容器详情失败', ...options }: RequestOptions = {},
): Promise<ContainerInspectRecord> {
  const record = await agent(nodeId).get<ContainerInspectRecord | undefined>(
    path`/containers/${name}/inspect`,
    { timeout, failed, ...options },
  );
  if (!record) throw new Error(failed);
  return record;
}

/** Returns the id of the node's task, if the node named one. */
export async function createContainer(
  nodeId: string,
  request: ContainerCreateRequest | ContainerUpdateRequest,
  failed = '操作失败',
) {
  const data = await agent(nodeId).post<{ taskId?: string } | undefined>('/containers/create', request, {
    timeout: 30_000,
    failed,
  });
  return data?.taskId;
}

export const readContainerStats = (nodeId: string, name: string) =>
  agent(nodeId).get<ContainerStats>(path`/containers/${name}/stats`, { timeout });

const lifecycleRequest =
  (verb: 'start' | 'stop', failed: string) => (nodeId: string, name: string, options?: RequestOptions) =>
    agent(nodeId).reply('POST', path`/containers/${name}/${verb}`, { timeout: 60_000, failed, ...options });

export const startContainer = lifecycleRequest('start', '容器启动失败');
export const stopContainer = lifecycleRequest('stop', '容器停止失败');

/** With `purgeData` the node removes the container's data folder too. */
export const deleteContainer = (nodeId: string, name: string, purgeData: boolean) =>
  agent(nodeId).delete(path`/containers/${name}` + (purgeData ? '?purgeData=true' : ''), {
    timeout,
    failed: '删除容器失败',
  });

const logOptions = (failed: string): RequestOptions => ({
  timeout,
  failed,
  refused: (status) => (isSuccess(status) ? failed : `HTTP ${status}`),
});

export async function readContainerLog(nodeId: string, name: string): Promise<string> {
  const data = await agent(nodeId).get<{ logs?: string } | undefined>(
    path`/containers/${name}/logs`,
    logOptions('获取容器日志失败'),
  );
  return data?.logs ?? '';
}

export const cleanContainerLog = (nodeId: string, name: string) =>
  agent(nodeId).delete(path`/containers/${name}/logs`, {
    ...logOptions('清理容器日志失败'),
    legacy: LEGACY_AGENT_LOGS_CLEAN_MESSAGE,
  });

/** Starts a desktop task that saves the whole log in the downloads folder. */
export function downloadContainerLog(nodeId: string, name: string) {
  const timestamp = new Date().toISOString().slice(0, 19).replaceAll(':', '-');
  return api.downloadNodeFile({
    nodeId,
    path: path`/containers/${name}/logs/raw`,
    filename: `container-${name}-logs-${timestamp}.txt`,
  });
}
