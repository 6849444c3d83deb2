import { watch, type Ref } from 'vue';

/** Closes a dialog whose owner changes while it is open. An owner that is set together with the opening is no change. */
export function useCloseOnOwnerChange(shown: Ref<boolean>, ownerOf: () => unknown): void {
  watch([shown, () => JSON.stringify(ownerOf())], ([isShown], [wasShown]) => {
    if (isShown && wasShown) shown.value = false;
  });
}
