/*
 * Holds one create form, shared by the components that call the composable, together with the
 * environment check of the chosen node. A new nodeId resets the form and is what the environment
 * read asks for. The answer sets env.ready, which canSubmit combines with the form's own fields.
 */
import { createSharedComposable } from '@vueuse/core';
import { computed, reactive, ref, watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { readEnvironment } from '@/features/virt/api';
import { toast } from '@/lib/feedback';
import { defaultForm, distroOf, versionOf } from './form';

/** The form that the page and its sections share. It goes with the page, and so does the password in it. */
export const useVirtInstanceForm = createSharedComposable(() => {
  const nodeId = ref('');
  const form = ref(defaultForm());
  const resetForm = () => (form.value = defaultForm());
  watch(nodeId, resetForm);

  const { data, error, loading, load } = useRemote(() => nodeId.value, readEnvironment, {
    onFailure: (reason) => toast.error(`获取虚拟化环境失败: ${reason}`),
  });
  // reactive unwraps the refs inside, which is why canSubmit reads env.ready without .value. An
  // error also sets checked, so checked alone does not mean that the node is ready.
  const env = reactive({
    loading,
    error,
    load,
    checked: computed(() => Boolean(data.value || error.value)),
    ready: computed(() => data.value?.ready === true),
    kvmAvailable: computed(() => data.value?.kvm?.device === true),
  });

  const distroObj = computed(() => distroOf(form.value));
  const versionObj = computed(() => versionOf(form.value));
  // An empty instance needs only a ready environment and a name; any other needs a version and a
  // password too. The name is trimmed first, so three spaces do not count as one.
  const canSubmit = computed(() => {
    const { name, empty, password } = form.value;
    return Boolean(env.ready && name.trim() && (empty || (versionObj.value && password)));
  });

  return { nodeId, form, env, distroObj, versionObj, canSubmit, resetForm };
});
