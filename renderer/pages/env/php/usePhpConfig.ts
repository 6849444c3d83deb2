import { computed, shallowRef, watch } from 'vue';
import { useAction } from '@/composables/useAction';
import { useRemote } from '@/composables/useRemote';
import { onTaskMonitorClose } from '@/features/tasks/useTaskMonitor';
import { useSavedValue } from '../tab/useSavedValue';
import type { Environment } from '../types';
import { useEnvTask } from '../useEnvTask';
import { readDocument, readRunningState, saveAndApply, saveDocument, type DocumentName } from './api';

export interface PhpConfigOptions<Config> {
  document: DocumentName;
  /** What applying the document reloads, as the question names it. */
  reloads: 'PHP' | 'Apache';
  /** Fills in what the stored document lacks. */
  formOf: (stored: Partial<Config>) => Config;
  /** By default the form is sent as it is. */
  buildPayload?: (form: Config) => Config;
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
  onTaskMonitorClose(source.load);

  const { edited: form } = useSavedValue(
    () => source.data.value,
    (data) => formOf(data?.stored ?? {}),
  );

  /** The last one that was read; a later refusal leaves it. */
  const state = shallowRef<State>();
  watch(source.data, (data) => (state.value = data?.state ?? state.value));

  const saving = useAction(saveDocument, {
    failed: '保存失败',
    success: '配置已保存，点击"保存并生效"让配置生效',
  });
  const applying = useEnvTask(saveAndApply, {
    confirm: () => ({
      title: '操作确认',
      text: `将保存配置并在容器内执行生效操作，${reloads} 会重载。是否继续？`,
    }),
    withoutTask: { success: '配置已保存' },
  });

  return {
    source,
    form,
    state,
    /** Why there is no state yet; empty from its first success on. */
    stateError: computed(() => (state.value ? '' : (source.data.value?.refusal ?? ''))),
    saving,
    applying,
    handleSave: () => saving.run(env, document, buildPayload(form.value)),
    handleApply: () => applying.run(env, document, buildPayload(form.value)),
  };
}
