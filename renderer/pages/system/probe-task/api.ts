import type { ProbeDefinition, ProbeTaskRecord } from '@/features/probes/types';
import { agent } from '@/lib/agent';
import { path } from '@/lib/path';

/** Ids repeat from node to node, so a row knows its own. */
export type ProbeTask = ProbeTaskRecord & { nodeId: string };

export const taskKey = ({ nodeId, id }: ProbeTask) => `${nodeId}/${id}`;

export async function listProbeTasks(nodeId: string): Promise<ProbeTask[]> {
  const tasks = await agent(nodeId).get<ProbeTaskRecord[] | null>('/probe/tasks', {
    timeout: 15_000,
    refused: '获取任务列表失败',
    badGateway: '被控连接失败',
  });
  return (tasks ?? []).map((task) => ({ ...task, nodeId }));
}

export const createProbeTask = (nodeId: string, definition: ProbeDefinition) =>
  agent(nodeId).post('/probe/tasks', definition, { refused: '操作失败' });

export const saveProbeTask = ({ nodeId, id }: ProbeTask, definition: ProbeDefinition, refused = '操作失败') =>
  agent(nodeId).put(path`/probe/tasks/${id}`, definition, { refused });

export function switchProbeTask(task: ProbeTask, enabled: boolean) {
  const { name, type, target, expect, timeout, interval } = task;
  return saveProbeTask(task, { name, type, target, expect, timeout, interval, enabled }, '切换失败');
}

export const deleteProbeTask = ({ nodeId, id }: ProbeTask) =>
  agent(nodeId).delete(path`/probe/tasks/${id}`, { refused: '删除失败' });
