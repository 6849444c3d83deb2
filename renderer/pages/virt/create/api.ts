import { failingAs, type TaskRef } from '@/features/virt/api';
import { agent } from '@/lib/agent';
import type { CreationRequest } from './form';

export const createInstance = (nodeId: string, request: CreationRequest) =>
  agent(nodeId).post<TaskRef>('/virt/instances', request, failingAs('提交失败'));
