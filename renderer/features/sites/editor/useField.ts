import { computed, reactive, ref, watch, type Ref } from 'vue';
import { useAction } from '@/composables/useAction';
import { parseTexts } from '../fields';
import type { SiteValues } from '../types';
import { saveField, type OpenSite } from './openSite';

/** An edit in place: it follows its stored value until something is typed, which then stays until it is saved. */
export function useDraft<Value>(stored: () => Value): Ref<Value> {
  const draft = ref(stored()) as Ref<Value>;
  watch(stored, (value, former) => {
    if (draft.value === former) draft.value = value;
  });
  return draft;
}

/** A list of texts that is edited in place and saved with a button. Order counts as a change. */
export function useFieldList(site: () => OpenSite, field: 'domains' | 'blacklist') {
  const stored = () => JSON.stringify(parseTexts(site().record[field]));
  const text = useDraft(stored);
  const saving = useAction(() => saveField(site(), field, text.value), '请求失败');
  return reactive({
    entries: computed({
      get: () => parseTexts(text.value),
      set: (entries) => (text.value = JSON.stringify(entries)),
    }),
    changed: computed(() => text.value !== stored()),
    saving: computed(() => saving.running),
    save: saving.run,
  });
}

type SwitchField = 'enabled' | 'spa' | 'https_enabled' | 'https_auto';

/** A switch that moves at once, is saved at once, and flips back when that fails. */
export function useFieldSwitch(site: () => OpenSite, field: SwitchField, whenMissing = false) {
  const stored = () => (site().record as Partial<SiteValues>)[field] ?? whenMissing;
  const on = useDraft(stored);

  async function save(value: boolean) {
    on.value = value;
    try {
      await saveField(site(), field, value);
    } catch (failure) {
      on.value = stored();
      throw failure;
    }
  }
  const saving = useAction(save, '请求失败');

  return reactive({ on, saving: computed(() => saving.running), flip: () => saving.run(!on.value) });
}
export type FieldSwitch = ReturnType<typeof useFieldSwitch>;
