import { createEventHook, promiseTimeout } from '@vueuse/core';
import { readServerStatus } from '@/features/databases/api';
import type { Instance } from '@/features/databases/types';
import { hasCompleted } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { cleanIpcError, toast } from '@/lib/feedback';
import type { Engine } from '../engines';
import { POLL_INTERVAL, POLL_MAX_TIMES } from '../instanceCheck';
import { readStoredPassword, storePassword } from '../passwords';

const resetEnded = createEventHook<Instance>();
/** Calls back, while the component lives, when a reset's task has left an instance in a new state. */
export const onResetEnded = resetEnded.on;

/**
 * Has the node change the superuser's password and stores the new one. Returns whether it could be stored.
 * A reset that is a task is followed to its end, whatever becomes of the page.
 */
export async function resetSuperuser(engine: Engine, instance: Instance, password: string): Promise<boolean> {
  const taskId = await engine.reset.send(instance, password);
  toast.success(engine.reset.accepted);
  if (!taskId) return store(engine, instance, password);

  useTaskMonitor().open(taskId, instance.nodeId);
  // While an earlier reset is still running, the store is ahead of the page, and either may turn out right.
  const replaced = await readStoredPassword(engine, instance).catch(() => '');
  const oldPasswords = [...new Set([instance.password, replaced])].filter((old) => !!old) as string[];
  const isStored = await store(engine, instance, password);

  void hasCompleted(instance.nodeId, taskId)
    .then((completed) => (completed ? undefined : takeBack(engine, instance, password, oldPasswords)))
    .catch((failure) => toast.error(`未能恢复原密码：${cleanIpcError(failure, '未知错误')}`))
    .finally(() => resetEnded.trigger(instance));
  return isStored;
}

async function store(engine: Engine, instance: Instance, password: string): Promise<boolean> {
  try {
    await storePassword(engine, instance, password);
    return true;
  } catch (failure) {
    toast.error(`新密码未能保存到本机，请自行记录：${cleanIpcError(failure, '未知错误')}`);
    return false;
  }
}

/** Puts the password that still works back in place of one that never applied. */
async function takeBack(engine: Engine, instance: Instance, password: string, oldPasswords: string[]) {
  const isStillStored = async () => (await readStoredPassword(engine, instance)) === password;
  for (const old of oldPasswords) {
    if (!(await isStillStored())) return;
    if (!(await logsIn(engine, { ...instance, password: old }))) continue;
    // That may have taken minutes, and another reset may have come meanwhile.
    if (!(await isStillStored())) return;
    await storePassword(engine, instance, old);
    return toast.warning('root 密码重置未完成，已恢复原密码');
  }
}

/** Asks again while the server cannot tell: it is starting, stopped or out of reach. */
async function logsIn(engine: Engine, instance: Instance): Promise<boolean> {
  for (let polls = 0; polls <= POLL_MAX_TIMES; polls++) {
    if (polls) await promiseTimeout(POLL_INTERVAL);
    const status = await readServerStatus(instance).catch(() => undefined);
    if (status?.running && !engine.isStarting(status)) return engine.isReady(status);
    // The page must offer to start a container that the task left stopped.
    if (status && !status.running && !polls) void resetEnded.trigger(instance);
  }
  return false;
}
