import { computed, shallowRef, watch } from 'vue';
import { useAction } from '@/composables/useAction';
import { useRemote } from '@/composables/useRemote';
import { useSavedForm } from '../tab/useSavedForm';
import type { Environment } from '../types';
import { useEnvTask } from '../useEnvTask';
import { applyDocument, readDocument, readRunningState, saveDocument, type DocumentName } from './api';

export interface PhpConfigOptions<Config> {
  document: DocumentName;
  /** What applying the document reloads, as the question names it. */
  reloads: 'PHP' | 'Apache';
  /** Fills in what the stored document lacks. */
  formOf: (stored: Partial<Config>) => Config;
  /** By default the form is sent as it is. */
  buildPayload?: (form: Config) => object | Promise<object>;
}

/** One configuration document as a form, beside the state that the container runs with: read, saved and applied. */
export function usePhpConfig<Config extends object, State>(
  env: Environment,
  { document, reloads, formOf, buildPayload = (form) => form }: PhpConfigOptions<Config>,
) {
  async function read() {
    const [stored, running] = await Promise.all([
      readDocument<Config>(env, document),
      readRunningState<State>(env, document),
    ]);
    return { stored, ...running };
  }
  const source = useRemote(read, { clearOnFailure: true });
  const { edited: form, dirty, save, refresh } = useSavedForm(source, (data) => formOf(data?.stored ?? {}));

  /** The last one that was read; a later refusal leaves it. */
  const state = shallowRef<State>();
  watch(source.data, (data) => (state.value = data?.state ?? state.value));

  const store = (texts: { failed: string; refused?: string }) =>
    save(async (config) => saveDocument(env, document, await buildPayload(config), texts));

  const saving = useAction(() => store({ failed: '保存失败' }), {
    failed: '保存失败',
    success: '配置已保存，点击"保存并生效"让配置生效',
  });
  async function storeAndApply() {
    await store({ failed: '操作失败', refused: '保存配置失败' });
    return applyDocument(env, document);
  }
  const applying = useEnvTask(storeAndApply, {
    confirm: () => ({
      title: '操作确认',
      text: `将保存配置并在容器内执行生效操作，${reloads} 会重载。是否继续？`,
    }),
    withoutTask: { success: '配置已保存' },
  });

  return {
    source: { ...source, load: refresh },
    form,
    /** Whether the form differs from what is stored. */
    dirty,
    state,
    /** Why there is no state yet; empty from its first success on. */
    stateError: computed(() => (state.value ? '' : (source.data.value?.refusal ?? ''))),
    saving,
    applying,
    handleSave: () => saving.run(),
    handleApply: () => applying.run(env),
  };
}
