import { shallowReactive } from 'vue';
import { toast } from '@/lib/feedback';
import { startContainer, stopContainer } from './api';
import { isRunning, type ContainerRecord } from './types';

/**
 * Starts and stops the containers of a page's node, one at a time. The lock lasts through `reload`,
 * so that no button acts on a state that is out of date.
 */
export function useContainerToggle(nodeIdOf: () => string, reload: () => unknown) {
  const namesByNode = shallowReactive(new Map<string, string>());

  async function toggleContainer(container: Pick<ContainerRecord, 'name' | 'state'>): Promise<void> {
    const nodeId = nodeIdOf();
    if (!nodeId || namesByNode.has(nodeId)) return;
    const [send, word] = isRunning(container) ? [stopContainer, '停止'] : [startContainer, '启动'];
    namesByNode.set(nodeId, container.name);
    try {
      await send(nodeId, container.name);
      toast.success(`容器${word}成功`);
      if (nodeId === nodeIdOf()) await reload();
    } catch (failure) {
      toast.failure(failure, `容器${word}失败`);
    } finally {
      namesByNode.delete(nodeId);
    }
  }

  const isToggling = (name: string) => namesByNode.get(nodeIdOf()) === name;
  return {
    toggleContainer,
    isToggling,
    /** Another container of the node is being started or stopped. */
    isLocked: (name: string) => namesByNode.has(nodeIdOf()) && !isToggling(name),
  };
}
