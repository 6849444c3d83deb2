import { createEventHook, promiseTimeout } from '@vueuse/core';
import { readServerStatus } from '@/features/databases/api';
import type { Instance } from '@/features/databases/types';
import { hasCompleted } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { cleanIpcError, toast } from '@/lib/feedback';
import type { Engine } from '../engines';
import { POLL_INTERVAL, POLL_MAX_TIMES } from '../instanceCheck';
import {
  possiblePasswords,
  readStoredPassword,
  rememberLogin,
  rememberReset,
  storePassword,
} from '../passwords';

const resetEnded = createEventHook<Instance>();
/** Calls back, while the component lives, when a reset's task has left an instance in a new state. */
export const onResetEnded = resetEnded.on;

/**
 * Has the node change the superuser's password and stores the new one. Returns whether it could be stored.
 * A reset that is a task is followed to its end, whatever becomes of the page.
 */
export async function resetSuperuser(engine: Engine, shown: Instance, password: string): Promise<boolean> {
  const instance = { ...shown };
  // The page has not read the password of a stopped server.
  if (engine.needsRootPassword) instance.password ||= await readStoredPassword(engine, instance);
  const [lastWorking] = possiblePasswords(instance);
  const taskId = await engine.reset.send({ ...instance, password: lastWorking }, password);
  toast.success(engine.reset.accepted);
  if (!taskId) return store(engine, instance, password);

  useTaskMonitor().open(taskId, instance.nodeId);
  rememberReset(instance, password);
  const isStored = await store(engine, instance, password);

  const renewed = { ...instance, password };
  void hasCompleted(instance.nodeId, taskId)
    .then((completed) => (completed ? rememberLogin(renewed) : takeBack(engine, renewed)))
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

/** Puts the password that still works back in place of the instance's, which may never have applied. */
async function takeBack(engine: Engine, instance: Instance) {
  const isStillStored = async () => (await readStoredPassword(engine, instance)) === instance.password;
  if (!(await isStillStored())) return;
  const working = await findWorking(engine, instance);
  if (!working) return;
  rememberLogin({ ...instance, password: working });
  // That may have taken minutes, and another reset may have come meanwhile.
  if (working === instance.password || !(await isStillStored())) return;
  await storePassword(engine, instance, working);
  toast.warning('root 密码重置未完成，已恢复原密码');
}

/** Asks again while the server cannot tell: it is starting, stopped or out of reach. */
async function findWorking(engine: Engine, instance: Instance): Promise<string | undefined> {
  const passwords = possiblePasswords(instance).filter(Boolean);
  let polls = 0;
  while (passwords.length && polls <= POLL_MAX_TIMES) {
    const status = await readServerStatus({ ...instance, password: passwords[0] }).catch(() => undefined);
    if (status?.running && !engine.isStarting(status)) {
      if (engine.isReady(status)) return passwords[0];
      passwords.shift();
      continue;
    }
    // The page must offer to start a container that the task left stopped.
    if (status && !status.running && !polls) void resetEnded.trigger(instance);
    polls++;
    await promiseTimeout(POLL_INTERVAL);
  }
  return undefined;
}
