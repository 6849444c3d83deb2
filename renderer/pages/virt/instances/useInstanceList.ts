import { computed, watch, type Ref } from 'vue';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import { reloadAfterTasks } from '@/features/tasks/useTaskMonitor';
import { isRefusal, listInstances, readEnvironment } from '@/features/virt/api';
import { toast } from '@/lib/feedback';

const POLL_INTERVAL = 30_000;

/** The instances of a node, read once its environment has proved ready and kept fresh from then on. */
export function useInstanceList(nodeId: Ref<string>) {
  const env = useRemote(() => nodeId.value, readEnvironment, {
    onFailure: (_reason, failure) => isRefusal(failure) || toast.error('获取虚拟化环境失败'),
  });
  const envChecked = computed(() => Boolean(env.data.value || env.error.value));
  const envReady = computed(() => env.data.value?.ready === true);

  const list = useRemote(() => (envReady.value ? nodeId.value : ''), listInstances, {
    onFailure(_reason, failure) {
      if (isRefusal(failure)) list.data.value = undefined;
      else if (list.loading.value) toast.error('获取实例列表失败');
    },
  });
  const loading = computed(() => env.loading.value || list.loading.value);

  const poll = usePoll(list.loadQuietly, POLL_INTERVAL, { afterRead: true });
  watch(
    () => envReady.value && !loading.value,
    (isRead) => (isRead ? poll.start() : poll.stop()),
  );
  reloadAfterTasks(list.loadQuietly);

  // A list that outlives a missed read is still what the page shows.
  const error = computed(() => (list.data.value ? '' : list.error.value));
  const refresh = () => (envReady.value ? list.loadQuietly() : env.load());
  return { envChecked, envReady, envError: env.error, loading, instances: { ...list, error }, refresh };
}
