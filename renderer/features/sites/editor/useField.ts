import { computed, reactive, ref, watch, type Ref } from 'vue';
import { useAction } from '@/composables/useAction';
import { parseTexts } from '../fields';
import type { SiteValues } from '../types';
import { saveField, type OpenSite } from './openSite';

/** An edit in place: it is dropped when its own stored value changes, and survives every other save. */
export function useDraft<Value>(stored: () => Value): Ref<Value> {
  const draft = ref(stored()) as Ref<Value>;
  watch(stored, (value) => (draft.value = value));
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
  const on = useDraft(() => (site().record as Partial<SiteValues>)[field] ?? whenMissing);

  async function save(value: boolean) {
    on.value = value;
    try {
      await saveField(site(), field, value);
    } catch (failure) {
      on.value = !value;
      throw failure;
    }
  }
  const saving = useAction(save, '请求失败');

  return reactive({ on, saving: computed(() => saving.running), flip: () => saving.run(!on.value) });
}
export type FieldSwitch = ReturnType<typeof useFieldSwitch>;
