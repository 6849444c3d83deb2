import { computed, ref, watch, type Ref } from 'vue';

/**
 * A value that the operator edits, beside its copy as last read or saved. Each new `source` (a reply) replaces both,
 * with what `valueOf` makes of it; with `keepsEdits` it leaves a value that he has changed. The value must be plain
 * JSON data.
 */
export function useSavedValue<Source, Value>(
  sourceOf: () => Source,
  valueOf: (source: Source) => Value,
  { keepsEdits = false } = {},
) {
  const edited = ref() as Ref<Value>;
  const saved = ref('');
  const dirty = computed(() => JSON.stringify(edited.value) !== saved.value);

  function replace(value: Value): void {
    saved.value = JSON.stringify(value);
    edited.value = JSON.parse(saved.value);
  }
  replace(valueOf(sourceOf()));
  watch(sourceOf, (source) => {
    const value = valueOf(source);
    if (keepsEdits && dirty.value) saved.value = JSON.stringify(value);
    else replace(value);
  });

  /**
   * Sends the value as it stands now; what is typed before the reply comes stays unsaved.
   * `storedOf` finds the value in a reply that tells what the server has made of it.
   */
  async function save<Result>(
    send: (value: Value) => Promise<Result>,
    storedOf?: (result: Result) => Value | undefined,
  ): Promise<Result> {
    const sent = JSON.stringify(edited.value);
    const result = await send(JSON.parse(sent));
    const stored = storedOf?.(result);
    if (stored === undefined) saved.value = sent;
    else if (JSON.stringify(edited.value) === sent) replace(stored);
    else saved.value = JSON.stringify(stored);
    return result;
  }

  const discard = () => void (edited.value = JSON.parse(saved.value));

  return { edited, dirty, save, discard };
}
