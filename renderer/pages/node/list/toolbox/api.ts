import { agent, anyStatus, type AgentReply, type RequestOptions } from '@/lib/agent';
import { path } from '@/lib/path';
import type { TimeSyncStatus } from './ntp';
import type { Service, ServiceState } from './services';

export interface SwapStatus {
  sizeMB: number;
  enabled: boolean;
  usedMB: number;
  swappiness: number;
}

/** On these paths the envelope alone decides on success. */
const node = (nodeId: string) => agent(nodeId, anyStatus);

const failureTexts = (failed: string): RequestOptions => ({
  failed,
  legacy: `${failed}：当前被控版本较低，请先升级被控程序`,
});

export const readService = (nodeId: string, { name, readFailedText }: Service) =>
  node(nodeId).get<ServiceState>(path`/service/status?name=${name}`, failureTexts(readFailedText));

export const restartService = (nodeId: string, { name }: Service) =>
  node(nodeId).reply('POST', '/service/restart', { failed: '重启失败', body: { name } });

export const readSwap = (nodeId: string) =>
  node(nodeId).get<SwapStatus>('/swap/status', failureTexts('获取 SWAP 状态失败'));

/** Returns the id of the node's task. */
export async function setSwap(nodeId: string, sizeMB: number): Promise<string> {
  const failed = 'SWAP 配置失败';
  const { taskId, message } = await node(nodeId).reply<AgentReply & { taskId?: string }>(
    'POST',
    '/swap/config',
    { failed, body: { sizeMB } },
  );
  if (!taskId) throw new Error(message || failed);
  return taskId;
}

export async function readHosts(nodeId: string): Promise<{ content: string }> {
  const failed = '读取 /etc/hosts 失败';
  const file = await node(nodeId).get<{ content?: unknown } | null>('/hosts', failureTexts(failed));
  if (typeof file?.content !== 'string') throw new Error(failed);
  return { content: file.content };
}

export const saveHosts = (nodeId: string, content: string) =>
  node(nodeId).reply('POST', '/hosts', { failed: '保存失败', body: { content } });

export const readTime = (nodeId: string) => node(nodeId).get<TimeSyncStatus>('/time', '获取时间状态失败');

export const setNtpServer = (nodeId: string, server: string) =>
  node(nodeId).put('/time/config', { ntp_server: server }, '保存失败');

export const setAutoSync = (nodeId: string, enabled: boolean) =>
  node(nodeId).put('/time/config', { auto_sync: enabled }, '设置失败');

/** Returns the id of the node's task. */
export async function syncTime(nodeId: string, server: string): Promise<string> {
  const failed = '校准任务提交失败';
  const { data, message } = await node(nodeId).reply<AgentReply<{ taskId?: string }>>('POST', '/time/sync', {
    failed,
    body: { ntp_server: server },
  });
  if (!data?.taskId) throw new Error(message || failed);
  return data.taskId;
}
