import { computed, shallowReactive, watch } from 'vue';
import type { TaskProgressEvent, TaskSummary } from '@bridge/task';
import { useBridgeEvent } from '@/composables/useBridgeEvent';
import { useRemote } from '@/composables/useRemote';
import { isDownload } from '@/features/tasks/taskLabels';
import { isFinished } from '@/features/tasks/tasks';
import { toast } from '@/lib/feedback';

const LOAD_FAILED = '加载下载任务失败';

export interface Download extends Omit<TaskSummary, 'type'> {
  progress: number;
  message: string;
  savePath?: string;
}

/** The desktop's downloads, newest first, kept current by their events. */
export function useDownloads() {
  /** The last event of every task, listed or not: a load under way may bring a row that is older than its event. */
  const events = shallowReactive(new Map<string, TaskProgressEvent>());
  /** A completed download's path never changes, so it is asked for once. */
  const savePaths = shallowReactive(new Map<string, string>());

  // Tasks are listed in the order of their creation.
  const loadTasks = async () => (await api.taskList()).filter(({ type }) => isDownload(type)).reverse();
  const list = useRemote(loadTasks, { failed: LOAD_FAILED, onFailure: toast.error });

  /** The rows do not wait for this. It ends with a newer list, or with the page. */
  async function readSavePaths(tasks: TaskSummary[]): Promise<void> {
    for (const { id, status } of tasks) {
      if (list.data.value !== tasks) return;
      if (status !== 'completed' || savePaths.has(id)) continue;
      const savePath = (await api.taskDetail(id))?.data.savePath;
      if (typeof savePath === 'string') savePaths.set(id, savePath);
    }
  }
  watch(list.data, (tasks = []) => readSavePaths(tasks).catch((error) => toast.failure(error, LOAD_FAILED)));

  useBridgeEvent(api.taskOnProgress, (event) => {
    const isKnown = events.has(event.taskId) || list.data.value?.some(({ id }) => id === event.taskId);
    events.set(event.taskId, event);
    if (!isKnown) void list.loadQuietly();
  });

  function withLastEvent({ id, name, status, createdAt }: TaskSummary): Download {
    const event = events.get(id);
    return {
      id,
      name,
      createdAt,
      status: isFinished(status) ? status : (event?.status ?? status),
      progress: event?.progress ?? 0,
      message: event?.message ?? '',
      savePath: event?.savePath ?? savePaths.get(id),
    };
  }

  return { list, downloads: computed(() => list.data.value?.map(withLastEvent) ?? []) };
}
