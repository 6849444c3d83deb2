import { createEventHook } from '@vueuse/core';
import { reactive, ref, shallowRef, watch } from 'vue';
import type { TaskRecord } from '@bridge/task';
import { usePoll } from '@/composables/usePoll';
import { L2_MASTER } from '@/features/l2/place';
import { DESKTOP, hasCompleted, isFinished, tasksOf, type TaskTargetId } from './tasks';

const POLL_INTERVAL = 5000;
const NODE_TIMEOUT = 10_000;

type FollowedTask = Pick<TaskRecord, 'type' | 'progress' | 'message' | 'logs' | 'cancellable'> & {
  /** Empty until the first reply. */
  status: TaskRecord['status'] | '';
};
interface Followed {
  id: string;
  target: TaskTargetId;
}

// One monitor a window: every page that opens it, and the modal, share this state.
const visible = ref(false);
const loading = ref(false);
/** The task's server no longer knows it. */
const lost = ref(false);
const task = reactive<FollowedTask>(shapeOf(null));
const followed = shallowRef<Followed>();
const poll = usePoll(read, POLL_INTERVAL, { now: true });

export const useTaskMonitor = () => ({ visible, task, loading, lost, followed, open, close, cancelTask });

/** Runs a function each time the monitor closes while the component lives, whatever became of the task. */
export function onTaskMonitorClose(listener: () => unknown): void {
  watch(visible, (shown) => shown || listener());
}

const backgroundTaskEnded = createEventHook<void>();
/** Runs a function when a task has ended that the monitor left running. The operator may be at work on the page. */
export const onBackgroundTaskEnd = backgroundTaskEnded.on;

/** Reads again what a task may have changed: when the monitor closes, and when a task that it left running has ended. */
export function reloadAfterTasks(reload: () => unknown): void {
  onTaskMonitorClose(reload);
  onBackgroundTaskEnd(reload);
}

/** Shows a long operation that has just begun. A server that named no task leaves nothing to show. */
function open(id: string | null | undefined, target: TaskTargetId | number): void {
  if (!id) return;
  followed.value = { id, target: String(target) };
  visible.value = true;
  loading.value = true;
  lost.value = false;
  Object.assign(task, shapeOf(null));
  poll.start();
}

/** The task itself goes on. */
function close(): void {
  if (followed.value && !lost.value && !isFinished(task.status)) {
    const { target, id } = followed.value;
    void hasCompleted(target, id).then(() => backgroundTaskEnded.trigger());
  }
  visible.value = false;
  followed.value = undefined;
  poll.stop();
}

/** Whether the task's server took the request. */
async function cancelTask(which = followed.value): Promise<boolean> {
  if (!which) return false;
  try {
    await serverOf(which).cancel(which.id);
    return true;
  } catch {
    return false;
  }
}

async function read(): Promise<void> {
  const current = followed.value;
  if (!current) return;
  try {
    const record = await serverOf(current).read(current.id);
    if (current !== followed.value) return;
    lost.value = !record;
    if (record) Object.assign(task, shapeOf(record));
    if (lost.value || isFinished(task.status)) poll.stop();
  } catch {
    // An unreachable server may reply the next time.
  }
  if (current === followed.value) loading.value = false;
}

const serverOf = ({ target }: Followed) =>
  tasksOf(target, [DESKTOP, L2_MASTER].includes(target) ? undefined : NODE_TIMEOUT);

function shapeOf(record: Partial<TaskRecord> | null): FollowedTask {
  return {
    type: record?.type || '',
    status: record?.status || '',
    progress: record?.progress || 0,
    message: record?.message || '',
    logs: record?.logs || [],
    cancellable: record?.cancellable || false,
  };
}
