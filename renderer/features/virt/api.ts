import { agent, httpStatus, replyBehind, type RequestOptions } from '@/lib/agent';
import type { HostAddressReport, VirtEnvironment, VirtInstanceSummary } from './types';

export const TIMEOUT = 15_000;
export const LONG_TIMEOUT = 30_000;

export type TaskRef = { taskId?: string } | null | undefined;

/** A refusal without a message reads "保存失败 HTTP 500", any other failure without one "保存失败". */
export const failingAs = (failed: string, timeout = TIMEOUT): RequestOptions => ({
  timeout,
  failed,
  refused: (status) => `${failed} HTTP ${status}`,
});

/** The agent said no; false when no reply came, or one that is no JSON. */
export function isRefusal(failure: unknown): boolean {
  const reply = replyBehind(failure);
  return reply !== undefined && typeof reply.body !== 'string';
}

export async function readEnvironment(nodeId: string): Promise<VirtEnvironment> {
  const environment = await agent(nodeId).get<VirtEnvironment | null>('/virt/env', {
    timeout: TIMEOUT,
    refused: httpStatus,
  });
  return environment ?? {};
}

export async function listInstances(nodeId: string): Promise<VirtInstanceSummary[]> {
  const data = await agent(nodeId).get<{ instances?: VirtInstanceSummary[] } | null>(
    '/virt/instances',
    failingAs('获取实例列表失败'),
  );
  return data?.instances ?? [];
}

export const readHostAddresses = (nodeId: string) =>
  agent(nodeId).get<HostAddressReport | undefined>('/virt/network/ips', failingAs('获取宿主 IP 清单失败'));
