import { ref, watch, type Ref } from 'vue';

/** The values of a dialog's form, made anew each time the dialog opens. */
export function useFreshForm<Form extends object>(shown: Ref<boolean>, initial: () => Form): Ref<Form> {
  const form = ref(initial()) as Ref<Form>;
  watch(shown, (open) => open && (form.value = initial()));
  return form;
}
