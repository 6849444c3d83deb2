import { computed, onScopeDispose, ref, shallowRef, watch, type ComputedRef, type Ref } from 'vue';
import { cleanIpcError } from '@/lib/feedback';

export interface RemoteOptions {
  /** The error message when the failure has none. */
  failed?: string;
  /** Waits for `load` instead of reading as soon as the owner is known. */
  manual?: boolean;
  /** Empties the data when a reload fails; by default it stays. */
  clearOnFailure?: boolean;
  /** Called with every failure that becomes `error`, for instance to show a toast as well. */
  onFailure?: (text: string, failure: unknown) => void;
}

export interface Remote<Owner = unknown, Data = unknown> {
  data: Ref<Data | undefined>;
  owner: ComputedRef<Owner | null | undefined>;
  error: Ref<string>;
  loading: Ref<boolean>;
  load: () => Promise<void>;
  /** For a poll: `loading` stays as it is. */
  loadQuietly: () => Promise<void>;
  /** Empties everything and discards the read under way. */
  clear: () => void;
}

export const isNoOwner = (owner: unknown): owner is null | undefined | '' =>
  owner === null || owner === undefined || owner === '';

/**
 * Data tied to what it belongs to (a node, a credential, a folder): a change of owner empties it at once,
 * and only the newest reply for the present owner is ever shown.
 */
export function useRemote<Owner, Data>(
  ownerOf: () => Owner | null | undefined,
  read: (owner: Owner) => Promise<Data>,
  options?: RemoteOptions,
): Remote<Owner, Data>;
/** Data that has no owner, such as the desktop's own lists. */
export function useRemote<Data>(read: () => Promise<Data>, options?: RemoteOptions): Remote<true, Data>;
export function useRemote(
  first: () => unknown,
  second?: ((owner: unknown) => Promise<unknown>) | RemoteOptions,
  third?: RemoteOptions,
): Remote {
  return typeof second === 'function'
    ? track(first, second, third)
    : track(
        () => true,
        () => first(),
        second,
      );
}

function track(
  ownerOf: () => unknown,
  read: (owner: unknown) => unknown,
  options: RemoteOptions = {},
): Remote {
  const owner = computed(ownerOf);
  const data = shallowRef<unknown>();
  const error = ref('');
  const loading = ref(false);
  let newest = 0;
  let hasEnded = false;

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

  async function loadQuietly(): Promise<void> {
    const own = ++newest;
    // A page that was left may still be told to read again, and would show its failure on the next one.
    if (hasEnded || isNoOwner(owner.value)) return clear();
    try {
      const result = await read(owner.value);
      if (own !== newest) return;
      data.value = result;
      error.value = '';
    } catch (failure) {
      if (own !== newest) return;
      if (options.clearOnFailure) data.value = undefined;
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
  onScopeDispose(() => {
    hasEnded = true;
    clear();
  }, true);

  return { data, owner, error, loading, load, loadQuietly, clear };
}
