import { computed, reactive, shallowRef, watch, type Ref } from 'vue';
import type { TaskSummary } from '@bridge/task';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import { isFinished, tasksOf, type TaskTargetId } from '@/features/tasks/tasks';
import { toast } from '@/lib/feedback';

const TIMEOUT = 15_000;
const REFRESH_INTERVAL = 10_000;
export const placeOf = (target: TaskTargetId) => tasksOf(target, TIMEOUT);
export const keyOf = (target: TaskTargetId, id: string) => `${target}/${id}`;
const timeOf = (createdAt: string) => Date.parse(createdAt) || 0;

/** The tasks of one place and the record of the selected one, which is followed until it has ended. */
export function useTaskQueue(target: Ref<TaskTargetId>) {
  const list = useRemote(
    () => target.value,
    (target) => placeOf(target).list(),
    {
      failed: '获取任务列表失败',
      onFailure: toast.error,
    },
  );

  const chosen = shallowRef<{ target: TaskTargetId; id: string }>();
  /** A task is selected only in the place that it was chosen from. */
  const selected = computed(() => (chosen.value?.target === target.value ? chosen.value : null));
  /** What the records said, which are read apart from the list. */
  const states = reactive(new Map<string, TaskSummary['status']>());
  const detail = useRemote(
    () => selected.value,
    async ({ target, id }) => {
      const record = await placeOf(target).read(id);
      if (!record) throw new Error('任务已不存在');
      states.set(keyOf(target, id), record.status);
      // Not every agent repeats the id in the record.
      return { ...record, id };
    },
  );

  const newestFirst = computed(() =>
    [...(list.data.value ?? [])].sort((a, b) => timeOf(b.createdAt) - timeOf(a.createdAt)),
  );
  /** A task only goes forward: of the list and its record, the one that is further is right. */
  const tasks = computed(() =>
    newestFirst.value.map((task) => {
      const status = states.get(keyOf(target.value, task.id));
      return status && status !== 'pending' && !isFinished(task.status) ? { ...task, status } : task;
    }),
  );

  const poll = usePoll(() => Promise.all([detail.loadQuietly(), list.loadQuietly()]), REFRESH_INTERVAL);

  function select(id: string) {
    if (selected.value?.id !== id) chosen.value = { target: target.value, id };
    else if (detail.data.value) return;
    else void detail.load();
    poll.start();
  }
  const deselect = () => (chosen.value = undefined);

  watch(newestFirst, (known) => {
    if (known.some((task) => task.id === selected.value?.id)) return;
    deselect();
    if (known[0]) select(known[0].id);
  });
  watch([selected, detail.data], ([task, record]) => {
    if (!task || (record && isFinished(record.status))) poll.stop();
  });

  return { list, tasks, selected, detail, following: poll.running, select, deselect };
}
