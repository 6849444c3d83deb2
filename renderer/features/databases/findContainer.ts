import { inspectContainer } from '@/features/containers/api';
import type { ContainerInspectRecord, NodeContainer } from '@/features/containers/types';
import { replyBehind } from '@/lib/agent';

/** The container's inspect record, or null when the agent refuses it. Fails when no reply comes. */
export async function findContainer({
  nodeId,
  container,
}: NodeContainer): Promise<ContainerInspectRecord | null> {
  try {
    return await inspectContainer(nodeId, container, { timeout: 10_000, failed: '请求失败' });
  } catch (failure) {
    if (replyBehind(failure)) return null;
    throw failure;
  }
}
