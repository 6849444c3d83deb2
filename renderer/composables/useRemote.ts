import { computed, onScopeDispose, ref, shallowRef, watch } from 'vue';
import { cleanIpcError } from '@/lib/feedback';

export interface RemoteOptions {
  /** Text for a failure that brings none. */
  failed?: string;
  /** Waits for `load` instead of reading as soon as the owner is known. */
  manual?: boolean;
  /** Hears every failure that `error` takes, say to show it as a toast as well. */
  onFailure?: (text: string, failure: unknown) => void;
}

/**
 * Data tied to what it belongs to (a node, a credential, a folder): a change of owner empties it at once,
 * and only the newest answer for the present owner is ever shown. A failed reload keeps the data that it had.
 */
export function useRemote<Owner, Data>(
  ownerOf: () => Owner | null | undefined,
  read: (owner: Owner) => Promise<Data>,
  options: RemoteOptions = {},
) {
  const owner = computed(ownerOf);
  const data = shallowRef<Data>();
  const error = ref('');
  const loading = ref(false);
  let newest = 0;

  function clear() {
    newest++;
    data.value = undefined;
    error.value = '';
    loading.value = false;
  }

  const load = () => {
    loading.value = true;
    return loadQuietly();
  };

  /** For a poll: nothing on the screen tells that it reads. */
  async function loadQuietly(): Promise<void> {
    const own = ++newest;
    const asked = owner.value;
    if (asked === null || asked === undefined || asked === '') return clear();
    try {
      const answer = await read(asked);
      if (own !== newest) return;
      data.value = answer;
      error.value = '';
    } catch (failure) {
      if (own !== newest) return;
      error.value = cleanIpcError(failure, options.failed ?? '加载失败');
      options.onFailure?.(error.value, failure);
    } finally {
      if (own === newest) loading.value = false;
    }
  }

  watch(
    () => JSON.stringify(owner.value),
    () => {
      clear();
      if (!options.manual) void load();
    },
    { immediate: true, flush: 'sync' },
  );
  onScopeDispose(clear, true);

  return { data, owner, error, loading, load, loadQuietly, clear };
}
