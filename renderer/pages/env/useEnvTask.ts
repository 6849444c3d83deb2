import { useAction, type Action, type ActionOptions } from '@/composables/useAction';
import { hasCompleted } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { toast } from '@/lib/feedback';
import type { Environment } from './types';

export interface EnvTaskOptions<Args extends unknown[]> extends Pick<
  ActionOptions<Args, void>,
  'confirm' | 'key'
> {
  /** Runs once the monitor shows the task. */
  onTask?: () => void;
  /** Runs when that task has failed or was cancelled, to give back what `onTask` took out of a field. */
  onTaskFailed?: (...args: Args) => void;
  /** For a node that did the work at once and named no task; by default nothing happens then. */
  withoutTask?: { success?: string; reload?: () => unknown };
}

/** Thrown by `start` when the agent is at another task: a warning for the operator, not an error. */
export class AgentBusyError extends Error {}

/** Asks, sends the request and hands the task that it started to the monitor. `start` returns the task's id. */
export function useEnvTask<Args extends [Environment, ...unknown[]]>(
  start: (...args: Args) => Promise<string | undefined>,
  { confirm, key, onTask, onTaskFailed, withoutTask = {} }: NoInfer<EnvTaskOptions<Args>> = {},
): Action<Args> {
  async function startAndFollow(...args: Args): Promise<void> {
    const taskId = await start(...args);
    if (taskId) {
      const { nodeId } = args[0];
      useTaskMonitor().open(taskId, nodeId);
      onTask?.();
      if (onTaskFailed) void hasCompleted(nodeId, taskId).then((done) => done || onTaskFailed(...args));
      return;
    }
    if (withoutTask.success) toast.success(withoutTask.success);
    await withoutTask.reload?.();
  }

  function warnIfBusy(failure: unknown): void {
    if (!(failure instanceof AgentBusyError)) throw failure;
    toast.warning(failure.message);
  }

  return useAction((...args: Args) => startAndFollow(...args).catch(warnIfBusy), {
    failed: '操作失败',
    confirm,
    key,
  });
}
