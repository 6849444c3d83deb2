import { promiseTimeout } from '@vueuse/core';
import type { TaskRecord, TaskStatus, TaskSummary } from '@bridge/task';
import { L2_MASTER } from '@/features/l2/place';
import { readNodeOptions } from '@/features/nodes/useNodeStore';
import { agent, isSuccess, l2, replyBehind, type AgentReply } from '@/lib/agent';
import { path } from '@/lib/path';

/** Where a task lives: `DESKTOP`, `L2_MASTER` or a node's id. */
export type TaskTargetId = string;
export const DESKTOP = '0';

/** The tasks of one place, wherever it is; error messages are for the operator. */
export interface TaskClient {
  list: () => Promise<TaskSummary[]>;
  /** Null when the place no longer knows the task. */
  read: (id: string) => Promise<TaskRecord | null>;
  cancel: (id: string) => Promise<void>;
  remove: (id: string) => Promise<void>;
  /** Removes the finished tasks and returns how many they were. */
  clearFinished: () => Promise<number>;
}

const FINISHED = ['completed', 'failed', 'cancelled'];
export const isFinished = (status: string) => FINISHED.includes(status);

export const isCancellable = ({ cancellable, status }: { cancellable?: boolean; status: string }) =>
  Boolean(cancellable) && (status === 'running' || status === 'pending');

export const CANCEL_QUESTION = {
  text: '确定要取消该任务吗？',
  title: '取消确认',
  cancel: '再想想',
  danger: true,
};

export const tasksOf = (target: TaskTargetId, timeout?: number): TaskClient =>
  target === DESKTOP ? desktopTasks : serverTasks(target, timeout);

const desktopTasks: TaskClient = {
  list: () => api.taskList(),
  read: (id) => api.taskDetail(id),
  cancel: async (id) => void (await api.taskCancel(id)),
  remove: async (id) => void (await api.taskRemove(id)),
  clearFinished: () => api.taskClearCompleted(),
};

function serverTasks(target: TaskTargetId, timeout?: number): TaskClient {
  const server = target === L2_MASTER ? l2(isSuccess) : agent(target);
  const pathOf = (id: string) => path`/tasks/${id}`;

  return {
    async list() {
      const tasks = await server.get<unknown>('/tasks', {
        failed: '获取任务列表失败',
        ignoreErrorBody: true,
        timeout,
      });
      return Array.isArray(tasks) ? tasks : [];
    },
    async read(id) {
      try {
        return await server.get<TaskRecord>(pathOf(id), {
          failed: '获取任务详情失败',
          ignoreErrorBody: true,
          timeout,
        });
      } catch (failure) {
        if (isGone(failure) || (target !== L2_MASTER && (await isRemoved(target)))) return null;
        throw failure;
      }
    },
    cancel: (id) => server.post(`${pathOf(id)}/cancel`, undefined, { failed: '取消失败', timeout }),
    remove: (id) => server.delete(pathOf(id), { failed: '删除失败', timeout }),
    async clearFinished() {
      const reply = await server.reply<AgentReply & { count?: number }>('DELETE', '/tasks', {
        failed: '清理失败',
        timeout,
      });
      return reply.count ?? 0;
    },
  };
}

const FOLLOW_INTERVAL = 2000;
const LONGEST_FOLLOW_INTERVAL = 60_000;
const FOLLOW_TIMEOUT = 10_000;

/** Follows a task to its end, whatever becomes of the page and the monitor. One that its server has lost has failed. */
export async function finalStatus(target: TaskTargetId, taskId: string): Promise<TaskStatus> {
  const tasks = tasksOf(target, FOLLOW_TIMEOUT);
  let interval = FOLLOW_INTERVAL;
  for (;;) {
    await promiseTimeout(interval);
    // An unreachable server may reply the next time; until then, each try is a line in the log.
    const task = await tasks.read(taskId).catch(() => undefined);
    interval = task ? FOLLOW_INTERVAL : Math.min(2 * interval, LONGEST_FOLLOW_INTERVAL);
    if (task === null) return 'failed';
    if (task && isFinished(task.status)) return task.status;
  }
}

export const hasCompleted = async (target: TaskTargetId, taskId: string) =>
  (await finalStatus(target, taskId)) === 'completed';

/** Until a removed node is asked no more, each try is a line in the log. */
async function isRemoved(nodeId: string): Promise<boolean> {
  const nodes = await readNodeOptions().catch(() => undefined);
  return nodes?.every(({ id }) => id !== nodeId) ?? false;
}

/** A server that restarted has forgotten its tasks. */
function isGone(failure: unknown): boolean {
  const reply = replyBehind(failure);
  return reply?.status === 404 || (reply?.body as AgentReply | null | undefined)?.success === false;
}
