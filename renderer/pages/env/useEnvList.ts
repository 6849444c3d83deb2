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

  const envOf = ({ name }: EnvContainer, node = nodeId.value): Environment => ({
    kind,
    nodeId: node,
    containerName: name,
  });

  /** Whether the agent is too old for the kind; unknown when it does not reply. */
  async function probe(node: string, [first]: EnvContainer[]): Promise<boolean | undefined> {
    if (!kind.legacy || !first) return false;
    return isAgentTooOld(envOf(first, node)).catch(() => undefined);
  }

  async function read(node: string) {
    const containers: EnvContainer[] = (await listContainers(node))
      .filter(({ labels }) => labels?.[KIND_LABEL] === kind.id)
      .map((record) => ({
        ...record,
        mode: kind.modes && detectMode(record.command, kind.modes.entrypoint),
      }));
    return { containers, isLegacy: await probe(node, containers) };
  }

  const list = useRemote(() => nodeId.value, read, {
    manual: true,
    clearOnFailure: true,
    failed: '请求被控节点失败',
    onFailure: toast.error,
  });
  const containers = computed(() => list.data.value?.containers ?? []);
  watch(list.data, (data) => (legacyAgent.value = data?.isLegacy ?? legacyAgent.value));
  if (!kind.ignoresTasks) reloadAfterTasks(list.load);

  function selectNode(id: string): Promise<void> {
    nodeId.value = id;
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
