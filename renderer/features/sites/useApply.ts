import { computed, onScopeDispose, reactive, watch } from 'vue';
import { useAction } from '@/composables/useAction';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import { isFinished, tasksOf } from '@/features/tasks/tasks';
import { useTaskMonitor } from '@/features/tasks/useTaskMonitor';
import { toast } from '@/lib/feedback';
import { readApplyState, requestApply } from './api';
import type { SiteBackend } from './backend';

const WATCH_INTERVAL = 3000;

/** Whether a back end holds changes that its web servers do not use yet, and the way to make them live. */
export function useApply(backendOf: () => SiteBackend | undefined) {
  const state = useRemote(backendOf, readApplyState);
  /** The watches of the applies that run on the present back end, each with the function that ends it. */
  const watches = new Set<() => void>();
  let isLeft = false;

  function endWatches() {
    watches.forEach((end) => end());
  }
  watch(() => backendOf()?.id, endWatches, { flush: 'sync' });
  onScopeDispose(() => {
    isLeft = true;
    endWatches();
  });
  const isShown = (backend: SiteBackend) => !isLeft && backend.id === backendOf()?.id;

  /** A field saved while the apply ran is still pending, so the server has the last word. */
  function settle() {
    state.data.value = { ...state.data.value, pending: false };
    void state.load();
  }

  function watchTaskDone({ id, timeouts }: SiteBackend, taskId: string) {
    const poll = usePoll(async () => {
      const task = await tasksOf(id, timeouts.request)
        .read(taskId)
        .catch(() => null);
      if (!watches.has(end) || !task || !isFinished(task.status)) return;
      end();
      if (task.status === 'completed') settle();
    }, WATCH_INTERVAL);
    function end() {
      poll.stop();
      watches.delete(end);
    }
    watches.add(end);
    poll.start();
  }

  async function handleApply(backend: SiteBackend) {
    const taskId = (await requestApply(backend))?.taskId;
    if (!backend.apply.startsTask) {
      toast.success('配置已生效');
      if (isShown(backend)) settle();
    } else if (taskId) {
      useTaskMonitor().open(taskId, backend.id);
      if (isShown(backend)) watchTaskDone(backend, taskId);
    }
  }
  const applying = useAction(handleApply, {
    key: ({ id }) => id,
    confirm: ({ apply }) => ({ title: '确认应用配置', text: apply.question }),
    failed: '操作失败',
  });

  return reactive({
    pending: computed(() => Boolean(state.data.value?.pending)),
    version: computed(() => state.data.value?.version || 0),
    running: computed(() => Boolean(state.owner.value && applying.isRunning(state.owner.value))),
    refresh: state.load,
    run: async () => void (state.owner.value && (await applying.run(state.owner.value))),
  });
}
export type Apply = ReturnType<typeof useApply>;
