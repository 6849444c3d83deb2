import { promiseTimeout } from '@vueuse/core';
import { onScopeDispose } from 'vue';
import { useAction } from '@/composables/useAction';
import { finalStatus } from '@/features/tasks/tasks';
import { followTask } from '@/features/virt/tasks';
import type { InstanceRef } from '@/features/virt/types';
import { confirmed, toast } from '@/lib/feedback';
import { changeState, type StateAction } from './api';

export const ACTION_TEXT = { start: '启动', stop: '停止', restart: '重启' };

/** A system that has not shut down by then may be ignoring the power button. */
const PATIENCE = 30_000;

/** Starts, stops and restarts instances, and offers to force what an instance ignores while the page shows it. */
export function useStateChange(isShown: (instance: InstanceRef) => boolean = () => true) {
  let isLeft = false;
  onScopeDispose(() => (isLeft = true));

  const change = useAction(
    async (instance: InstanceRef, action: StateAction, force: boolean = false) => {
      const task = await followTask(instance.nodeId, changeState(instance, action, force));
      if (action !== 'start' && !force && task?.taskId) void offerForce(instance, action, task.taskId);
    },
    {
      key: ({ nodeId, name }) => `${nodeId}/${name}`,
      success: (_result, _instance, action) => `${ACTION_TEXT[action]}任务已提交`,
      failed: '提交失败',
    },
  );

  async function offerForce(instance: InstanceRef, action: StateAction, taskId: string) {
    const end = finalStatus(instance.nodeId, taskId);
    const status = await Promise.race([end, promiseTimeout(PATIENCE)]);
    // An operator who cancels the task wants the instance to go on.
    if (status === 'completed' || status === 'cancelled' || isLeft || !isShown(instance)) return;
    const force = `强制${ACTION_TEXT[action]}`;
    const isWanted = await confirmed(
      `实例「${instance.name}」没有响应${ACTION_TEXT[action]}请求。${force}相当于直接断电，未保存的数据会丢失。`,
      { title: force, confirm: force, danger: true },
    );
    if (!isWanted) return;
    // It may only have been slow: one that has restarted meanwhile must not be cut off.
    if ((await Promise.race([end, undefined])) === 'completed')
      toast.info(`实例「${instance.name}」已${ACTION_TEXT[action]}`);
    else await change.run(instance, action, true);
  }

  return change;
}
