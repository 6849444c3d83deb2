import { useTimeoutFn } from '@vueuse/core';
import { watch, type Ref } from 'vue';

/** A dialog takes the focus for itself as it opens; a field can have it only after that. */
const FOCUS_DELAY = 100;

export function useFocusOnOpen(shown: Ref<boolean>, focus: () => void): void {
  const { start, stop } = useTimeoutFn(focus, FOCUS_DELAY, { immediate: false });
  watch(shown, (open) => (open ? start() : stop()), { immediate: true, flush: 'post' });
}
