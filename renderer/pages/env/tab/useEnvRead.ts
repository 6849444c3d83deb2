import { computed } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { reloadAfterTasks } from '@/features/tasks/useTaskMonitor';
import { toast } from '@/lib/feedback';

export type EnvRead<Data> = ReturnType<typeof useEnvRead<Data>>;

/**
 * What a tab reads when it is created, and with `afterTasks` again after each task. A failure is a toast, and what was
 * read before stays. There is no owner to follow, since a tab never changes its environment.
 */
export function useEnvRead<Data>(read: () => Promise<Data>, { afterTasks = false } = {}) {
  const { data, error, loading, load } = useRemote(read, { onFailure: toast.error });
  if (afterTasks) reloadAfterTasks(load);
  return {
    data,
    error,
    loading,
    load,
    /** Why there is no data yet; empty from the first success on. */
    firstError: computed(() => (data.value === undefined ? error.value : '')),
  };
}
