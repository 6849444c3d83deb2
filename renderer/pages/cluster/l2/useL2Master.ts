/*
 * Reads the L2 settings, derives the address from them, and reads the master's identity and agent
 * keys for that address. `reload` takes these steps in order, because the later reads depend on
 * the address that the first one yields. `forget` drops the settings without a request.
 */
import { computed, ref } from 'vue';
import { useRemote, type Remote } from '@/composables/useRemote';
import { toast } from '@/lib/feedback';
import { addressOf, listAgentKeys, requestVersion, type AgentKeyRecord } from './api';

export type AgentKey = AgentKeyRecord & { nodeExists: boolean };
export type AgentKeys = Remote<string, AgentKey[]>;

async function readIdentity() {
  const { status, body } = await requestVersion();
  const online = status === 200;
  // Only a 200 reply may supply the version; an offline master or a body without one gives an
  // empty string.
  return { online, version: (online && (body as { version?: string } | null)?.version) || '' };
}

async function readAgentKeys(): Promise<AgentKey[]> {
  const [keys, nodes] = await Promise.all([listAgentKeys(), api.nodeTypes()]);
  // Both sides are turned into strings, so a node id 7 matches a key's "7".
  const nodeIds = new Set(nodes.map(({ id }) => String(id)));
  return keys.map((key) => ({ ...key, nodeExists: nodeIds.has(String(key.node_id)) }));
}

/** Where the L2 master is, whether it answers, and its keys. All but the first belong to its address. */
export function useL2Master() {
  const reading = { manual: true, clearOnFailure: true };
  const settings = useRemote(() => api.l2GetConfig(), {
    ...reading,
    onFailure: (reason) => toast.error(`读取配置失败: ${reason}`),
  });
  /** Undefined until the first read ends. */
  const configured = computed(() => (settings.error.value ? false : settings.data.value?.configured));
  // Stays undefined for settings that are not configured, which leaves `address` undefined too.
  const config = computed(() => (settings.data.value?.configured ? settings.data.value : undefined));
  const address = computed(() => config.value && addressOf(config.value));

  const identity = useRemote(() => address.value, readIdentity, reading);
  const keys: AgentKeys = useRemote(() => address.value, readAgentKeys, {
    ...reading,
    onFailure: (reason) => toast.error(`获取授权列表失败: ${reason}`),
  });

  async function reload() {
    await settings.load();
    // Remembered so that the key read is skipped if the address changes while the identity is
    // being read.
    const asked = address.value;
    await identity.load();
    if (asked === address.value) await keys.load();
  }

  const refreshing = ref(false);
  // Only this path raises the flag; a bare `reload` leaves `refreshing` as it is.
  async function refresh() {
    refreshing.value = true;
    await reload();
    refreshing.value = false;
  }

  function forget() {
    settings.clear();
    // Set after the clearing, so that `configured` reads false at once instead of waiting for
    // another read.
    settings.data.value = { configured: false };
  }

  return { configured, config, address, identity: identity.data, keys, refreshing, refresh, reload, forget };
}
