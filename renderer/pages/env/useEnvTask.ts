import { useAction, type Action, type ActionOptions } from '@/composables/useAction';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { toast } from '@/lib/feedback';
import type { Environment } from './types';

export interface EnvTaskOptions<Args extends unknown[]> extends Pick<
  ActionOptions<Args, void>,
  'confirm' | 'key'
> {
  /** Runs once the monitor shows the task. */
  onTask?: () => void;
  /** For a node that did the work at once and named no task; by default nothing happens then. */
  withoutTask?: { success?: string; reload?: () => unknown };
}

/** Thrown by `start` when the agent is at another task: a warning for the operator, not an error. */
export class AgentBusyError extends Error {}

/** Asks, sends the request and hands the task that it started to the monitor. `start` returns the task's id. */
export function useEnvTask<Args extends [Environment, ...unknown[]]>(
  start: (...args: Args) => Promise<string | undefined>,
  { confirm, key, onTask, withoutTask = {} }: NoInfer<EnvTaskOptions<Args>> = {},
): Action<Args> {
  async function startAndFollow(...args: Args): Promise<void> {
    const taskId = await start(...args);
    if (taskId) {
      useTaskMonitor().open(taskId, args[0].nodeId);
      return onTask?.();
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
