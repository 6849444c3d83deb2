import { computed, watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';
import { calcTimeRange, type TimeRange } from './timeRange';

export interface ReportChoice {
  credentialId?: number;
  zoneId: string;
  range: TimeRange;
}

const failed = '获取数据失败';

/** The traffic at the edge, and after it the origin pulls of the same span. A failure of either empties both. */
export function useTrafficReport(choiceOf: () => ReportChoice) {
  const edge = useRemote(
    () => (choiceOf().credentialId ? choiceOf() : undefined),
    async ({ credentialId, zoneId, range }) => {
      const query = { credentialId: credentialId!, zoneIds: [zoneId], ...calcTimeRange(range) };
      return { query, ...(await api.edgeoneBillingData(query)) };
    },
    { failed, clearOnFailure: true, onFailure: toast.error },
  );

  const origin = useRemote(() => edge.data.value?.query, api.edgeoneOriginPullData, {
    failed,
    // A refresh of yesterday repeats the query, which alone would start no read.
    manual: true,
    onFailure(text) {
      toast.error(text);
      edge.clear();
    },
  });
  watch(edge.data, origin.load);

  return {
    edge: edge.data,
    origin: origin.data,
    loading: computed(() => edge.loading.value || origin.loading.value),
    load: edge.load,
  };
}
