/*
 * Holds the editable values of a configuration card and works out what a save would send. New
 * configuration replaces the values, unsaved edits included; a missing one leaves them alone.
 */
import { computed, ref, watch, type Ref } from 'vue';
import { useAction } from '@/composables/useAction';
import { changeRedisConfig, type RedisConfig } from '@/features/databases/redis';
import type { ConfigForm } from './configForms';

export interface ConfigCardProps {
  nodeId: string;
  config?: RedisConfig | null;
}

/** A card's values, which follow the server's at every reload, and a save that sends only what differs. */
export function useConfigForm<Values>(
  props: ConfigCardProps,
  { valuesOf, changesOf }: ConfigForm<Values>,
  saved: () => void,
) {
  const values = ref(valuesOf(props.config ?? {})) as Ref<Values>;
  watch(
    () => props.config,
    (config) => config && (values.value = valuesOf(config)),
  );

  // Without a configuration there is nothing to compare with, so there are no changes, even though
  // the card already shows values made from an empty one.
  const changes = computed(() => (props.config ? changesOf(values.value, props.config) : {}));
  const hasChanges = computed(() => Object.keys(changes.value).length > 0);
  const save = useAction(() => changeRedisConfig(props.nodeId, changes.value), {
    failed: '请求失败',
    success: (note) => note?.message || '配置保存成功',
    reload: saved,
  });
  return { values, hasChanges, save };
}
