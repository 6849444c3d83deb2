import { computed } from 'vue';
import type { MatterItem } from '@bridge/matters';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';

/** The operator's reminders. They are written as a whole, and only by someone who knows what is there. */
export function useMatters() {
  const list = useRemote(api.mattersList, { onFailure: toast.error });

  /** Saves what `change` makes of the items; false, and a toast, when it could not. */
  async function saveAll(change: (items: MatterItem[]) => MatterItem[]): Promise<boolean> {
    if (!list.data.value) await list.load();
    const known = list.data.value;
    if (!known) return false;

    try {
      const data = change(known.data);
      const reply = await api.mattersSave({ data, etag: known.etag });
      if (reply.success) {
        list.data.value = { success: true, data, etag: reply.etag };
        return true;
      }
      if (reply.code !== 'ETAG_MISMATCH') throw new Error(reply.message);
      toast.warning('内容已变更，已重新加载');
      await list.load();
    } catch (failure) {
      toast.failure(failure, '保存失败');
    }
    return false;
  }

  return {
    items: computed(() => list.data.value?.data ?? []),
    error: list.error,
    loading: list.loading,
    loadMatters: list.load,
    saveAll,
  };
}
