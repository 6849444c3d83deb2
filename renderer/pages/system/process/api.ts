import { agent, anyStatus } from '@/lib/agent';
import type { ProcessRecord } from './rows';

export async function listProcesses(nodeId: string): Promise<ProcessRecord[]> {
  const reply = await agent(nodeId, anyStatus).get<{ processes?: ProcessRecord[] }>('/processes', {
    timeout: 15_000,
    failed: '获取进程列表失败',
    legacy: '当前被控版本较低，暂不支持查看进程。请先升级被控程序后再试',
  });
  return Array.isArray(reply?.processes) ? reply.processes : [];
}
