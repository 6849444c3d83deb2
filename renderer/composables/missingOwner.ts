import { onScopeDispose, shallowRef, watchEffect } from 'vue';

/** There is nothing that the page's picker could offer. */
export interface MissingOwner {
  text: string;
  /** Leads to where one can be added, which the label says. */
  path: string;
  label: string;
}

/** Told by the picker of the page that is open, and shown where the data of what it picks would stand. */
export const missingOwner = shallowRef<MissingOwner>();

/** How such a text names the types that the picker takes. */
export const eitherOf = (types: { label: string }[]) => types.map(({ label }) => `“${label}”`).join('或');

export function useMissingOwner(missing: () => MissingOwner | undefined): void {
  watchEffect(() => (missingOwner.value = missing()));
  onScopeDispose(() => (missingOwner.value = undefined));
}
