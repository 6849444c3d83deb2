/*
 * Reads a node's environment first and then the cards that depend on it, once on a change of node
 * and again in a polling cycle. Loud reads come from fetchAll, quiet ones from the cycle; the
 * difference decides whether a failure is reported. The environment's answer also decides which
 * cards are asked for and how long the next pause is.
 */
import { computed, ref, watch, type Ref } from 'vue';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import { listPartitions } from '@/features/nodes/api';
import { listInstances, readEnvironment, readHostAddresses } from '@/features/virt/api';
import { toast } from '@/lib/feedback';
import { readFirewallLink, readHostLoad } from './api';
import { isInstalling } from './environment';

const ENV_POLL_MS = 30_000;
const INSTALL_POLL_MS = 5000;

/** Everything that the overview shows of a node, and the cycle that keeps it fresh. */
export function useVirtOverview(nodeId: Ref<string>) {
  /** Only a read that the operator waits for can set it; any success clears it. */
  const envError = ref('');
  const env = useRemote(() => nodeId.value, readEnvironment, {
    manual: true,
    onFailure(reason) {
      // A quiet read does not set loading, so its failure ends here without a toast.
      if (!env.loading.value) return;
      envError.value = reason;
      toast.error(`获取虚拟化环境失败: ${reason}`);
    },
  });
  // One error following another leaves envError alone; only an emptied error clears it.
  watch(env.error, (error) => error || (envError.value = ''));

  const isReady = computed(() => env.data.value?.ready === true);
  // An empty key keeps a card from sending a request.
  const readyNode = () => (isReady.value ? nodeId.value : '');
  const options = { manual: true, clearOnFailure: true };
  const cards = {
    system: useRemote(() => nodeId.value, readHostLoad, options),
    instances: useRemote(readyNode, listInstances, options),
    firewall: useRemote(readyNode, readFirewallLink, options),
    addresses: useRemote(readyNode, readHostAddresses, options),
    disks: useRemote(readyNode, listPartitions, options),
  };

  async function readAfter(environment: Promise<void>) {
    // The cards must wait, as readyNode looks at the answer that arrives here. They are not
    // awaited themselves, so a slow card does not hold up the cycle.
    await environment;
    for (const card of Object.values(cards)) void card.loadQuietly();
  }
  const fetchAll = () => readAfter(env.load());

  const poll = usePoll(
    () => readAfter(env.loadQuietly()),
    () => (isInstalling(env.data.value) ? INSTALL_POLL_MS : ENV_POLL_MS),
    { afterRead: true },
  );
  watch(nodeId, () => {
    void fetchAll();
    poll.start();
  });

  return { env, envError, isReady, ...cards, fetchAll };
}
