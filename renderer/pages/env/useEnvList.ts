/*
 * Holds the containers of one kind on the chosen node, and whether that node's agent is too old
 * for the kind. `selectNode` sets the node and loads the list; each new list starts a probe of its
 * first container. Probes and initialisations can end after another node was chosen, so both check
 * that their result still belongs to what is shown.
 */
import { computed, ref, watch } from 'vue';
import { useRemote } from '@/composables/useRemote';
import { listContainers } from '@/features/containers/api';
import { reloadAfterTasks } from '@/features/tasks/useTaskMonitor';
import { toast } from '@/lib/feedback';
import { isAgentTooOld } from './api';
import { detectMode } from './modes';
import type { EnvContainer, Environment, EnvKind } from './types';
import { useInitialise } from './useInitialise';

const KIND_LABEL = 'kvr.kind';

/** The environments of one kind on the chosen node. */
export function useEnvList(kind: EnvKind) {
  const nodeId = ref('');
  const legacyAgent = ref(false);

  // Takes the node at the time of the call, so a running action keeps its own node when another
  // one is chosen.
  const envOf = ({ name }: EnvContainer): Environment => ({
    kind,
    nodeId: nodeId.value,
    containerName: name,
  });

  async function read(node: string): Promise<EnvContainer[]> {
    return (await listContainers(node))
      .filter(({ labels }) => labels?.[KIND_LABEL] === kind.id)
      .map((record) => ({
        ...record,
        mode: kind.modes && detectMode(record.command, kind.modes.entrypoint),
      }));
  }

  const list = useRemote(() => nodeId.value, read, {
    manual: true,
    clearOnFailure: true,
    failed: '请求被控节点失败',
    onFailure: toast.error,
  });
  const containers = computed(() => list.data.value ?? []);

  /** Learns from the first container's status whether the agent is too old for the kind. No reply changes nothing. */
  async function probe(listed: EnvContainer[]): Promise<void> {
    const [first] = listed;
    // For a kind without `legacy`, or with nothing listed, no request is made and the flag becomes
    // false.
    const isLegacy =
      kind.legacy && first ? await isAgentTooOld(envOf(first)).catch(() => legacyAgent.value) : false;
    // `read` builds a new array each time, so a probe that outlives its list fails this
    // comparison.
    if (list.data.value === listed) legacyAgent.value = isLegacy;
  }
  watch(list.data, (listed) => listed && probe(listed));
  if (!kind.ignoresTasks) reloadAfterTasks(list.load);

  function selectNode(id: string): Promise<void> {
    nodeId.value = id;
    // Cleared before loading, or the verdict on the former node would stand until the new probe
    // ends.
    legacyAgent.value = false;
    return list.load();
  }

  const initialising = useInitialise(list.load, (env) => {
    if (env.nodeId === nodeId.value) legacyAgent.value = true;
  });
  /** The container of this node whose initialisation has been requested and not yet answered. */
  const initialisingName = computed(
    () => containers.value.find((container) => initialising.isRunning(envOf(container)))?.name,
  );
  const initContainer = (container: EnvContainer) => initialising.run(envOf(container), container.mode);

  return {
    nodeId,
    list,
    containers,
    legacyAgent,
    envOf,
    selectNode,
    initContainer,
    initialisingName,
  };
}
