import { ref, shallowRef } from 'vue';
import type { RainyunSearchType } from '@bridge/rainyun-servers';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import { cleanIpcError, toast } from '@/lib/feedback';

const REFRESH_INTERVAL = 30_000;
export const PAGE_SIZE = 20;

export interface SearchCondition {
  type: RainyunSearchType;
  keyword: string;
}
const EVERYTHING: SearchCondition = { type: 'id', keyword: '' };

/** One page of a credential's servers, which stays current by itself. */
export function useServerList(firstCredentialId?: number | string) {
  const selectedCredentialId = ref(firstCredentialId);
  const currentPage = ref(1);
  const searchCondition = shallowRef(EVERYTHING);

  const fetchServerList = (credentialId: number | string) =>
    api.rainyunServerList({
      credentialId,
      page: currentPage.value,
      pageSize: PAGE_SIZE,
      searchType: searchCondition.value.type,
      keyword: searchCondition.value.keyword,
    });

  const source = useRemote(() => selectedCredentialId.value, fetchServerList, {
    failed: '获取服务器列表失败',
    onFailure: showFailure,
  });

  /** The cards outlive a failed refresh, but not a failed search or turn of the page: they would belong to another. */
  function showFailure(text: string, failure: unknown): void {
    if (!source.loading.value) return toast.warning(`自动刷新失败：${cleanIpcError(failure, '未知错误')}`);
    source.data.value = undefined;
    toast.error(text);
  }

  const autoRefresh = usePoll(() => source.loading.value || source.loadQuietly(), REFRESH_INTERVAL);
  if (firstCredentialId) autoRefresh.start();

  function handleCredentialChange(id?: number): void {
    currentPage.value = 1;
    searchCondition.value = EVERYTHING;
    selectedCredentialId.value = id;
    if (id) autoRefresh.start();
    else autoRefresh.stop();
  }

  function turnTo(page: number): void {
    currentPage.value = page;
    void source.load();
  }

  function search(condition: SearchCondition): void {
    searchCondition.value = condition;
    turnTo(1);
  }

  return { selectedCredentialId, currentPage, source, handleCredentialChange, turnTo, search };
}
