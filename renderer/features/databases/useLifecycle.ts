import { useAction } from '@/composables/useAction';
import { startContainer, stopContainer } from '@/features/containers/api';
import type { Question } from '@/lib/feedback';
import type { NodeContainer } from './types';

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
