import { shallowReactive } from 'vue';
import { useAction } from '@/composables/useAction';
import { toast, type Question } from '@/lib/feedback';
import { startContainer, stopContainer } from './api';
import { isStoppable, type ContainerRecord, type NodeContainer } from './types';

const timeout = 30_000;
const key = ({ nodeId, container }: NodeContainer) => `${nodeId}/${container}`;

/** Told which container may have changed; the page may show another one by then. */
type Changed = (target: NodeContainer) => unknown;

/** Stops a container that runs, and starts one that does not. */
export function useStartOrStop(changed: Changed) {
  return useAction(
    async (target: NodeContainer, running: boolean) => {
      const send = running ? stopContainer : startContainer;
      const { message } = await send(target.nodeId, target.container, {
        timeout,
        refused: '操作失败',
        failed: '请求失败',
      });
      changed(target);
      return message || (running ? '容器已停止' : '容器已启动');
    },
    { failed: '请求失败', success: (text) => text, key },
  );
}

/** Stops and starts a container. `changed` runs after a failure too, which may have left it stopped. */
export function useRestart(serverName: string, changed: Changed, question?: Question & { text: string }) {
  const failed = '重启失败';
  return useAction(
    async (target: NodeContainer) => {
      try {
        await stopContainer(target.nodeId, target.container, { timeout, refused: '停止失败', failed });
        await startContainer(target.nodeId, target.container, { timeout, refused: '启动失败', failed });
      } finally {
        changed(target);
      }
    },
    { failed, success: `${serverName} 已重启`, confirm: question && (() => question), key },
  );
}

/**
 * The same for a page that lists a node's containers: one of them at a time. The lock lasts through `reload`,
 * so that no button acts on a state that is out of date.
 */
export function useContainerToggle(nodeIdOf: () => string, reload: () => unknown) {
  const namesByNode = shallowReactive(new Map<string, string>());

  async function toggleContainer(container: Pick<ContainerRecord, 'name' | 'state'>): Promise<void> {
    const nodeId = nodeIdOf();
    if (!nodeId || namesByNode.has(nodeId)) return;
    const [send, word] = isStoppable(container) ? [stopContainer, '停止'] : [startContainer, '启动'];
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
