import { computed } from 'vue';
import type { Remote } from '@/composables/useRemote';
import { reloadAfterTasks } from '@/features/tasks/useTaskMonitor';
import { useSavedValue } from './useSavedValue';

/**
 * The form of a tab whose `source` is read again after each task. What the operator has typed outlives that; only his
 * own refresh replaces it.
 */
export function useSavedForm<Data, Value>(
  source: Pick<Remote<unknown, Data>, 'data' | 'error' | 'load'>,
  valueOf: (data?: Data) => Value,
) {
  reloadAfterTasks(source.load);

  // A failed read may empty the source.
  const lastRead = computed<Data | undefined>((former) => source.data.value ?? former);
  const { edited, dirty, save, discard } = useSavedValue(() => lastRead.value, valueOf, { keepsEdits: true });

  async function refresh(): Promise<void> {
    const wasShown = !!source.data.value;
    await source.load();
    if (wasShown && !source.error.value) discard();
  }

  return { edited, dirty, save, refresh };
}
