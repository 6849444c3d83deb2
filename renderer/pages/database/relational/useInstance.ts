import { computed, onScopeDispose, ref, shallowRef } from 'vue';
import { usePoll } from '@/composables/usePoll';
import { useRemote } from '@/composables/useRemote';
import type { NodeContainer } from '@/features/containers/types';
import { discoverInstances, listDatabases, readServerStatus } from '@/features/databases/api';
import type { DiscoveredInstance, Instance } from '@/features/databases/types';
import { replyBehind } from '@/lib/agent';
import { cleanIpcError, toast } from '@/lib/feedback';
import type { Engine } from './engines';
import {
  checkInstance,
  chooseInstance,
  isRunning,
  knowsSettings,
  phaseOf,
  POLL_INTERVAL,
  POLL_MAX_TIMES,
  type Finding,
  type Phase,
} from './instanceCheck';
import { rememberLogin } from './passwords';

/** Finds an engine's containers on a node, chooses one, checks it and lists its databases once it is ready. */
export function useInstance(engine: Engine) {
  const nodeId = ref('');
  const selectedContainer = ref('');
  const discoverResult = shallowRef<DiscoveredInstance[]>([]);
  const discoveryError = ref('');
  const finding = shallowRef<Finding>();
  const loading = ref(false);
  /** Every discovery and every check begins a round, and a reply counts only within its own. */
  let round = 0;
  let pollCount = 0;

  const availableContainers = computed(() => discoverResult.value.filter((entry) => entry.exists));
  const instance = computed<Instance>(() => ({
    engine: engine.segment,
    nodeId: nodeId.value,
    container: selectedContainer.value,
    password: finding.value?.rootPassword ?? '',
  }));
  const isShown = (other: NodeContainer) =>
    other.nodeId === nodeId.value && other.container === selectedContainer.value;

  const databases = useRemote(
    () =>
      selectedContainer.value
        ? { engine: engine.segment, nodeId: nodeId.value, container: selectedContainer.value }
        : null,
    (owner) => listDatabases(owner),
    { manual: true, clearOnFailure: true, failed: '请求失败', onFailure: toast.error },
  );

  const phase = computed<Phase>(() => {
    if (!nodeId.value || loading.value) return 'loading';
    if (discoveryError.value) return 'failed';
    if (!availableContainers.value.length) return 'noContainer';
    return finding.value ? phaseOf(engine, finding.value) : 'loading';
  });
  const failureReason = computed(
    () => discoveryError.value || cleanIpcError(finding.value?.failure, '请求失败'),
  );

  // A poll that hangs must not hold back the next one.
  const poll = usePoll(() => void pollStatus(), POLL_INTERVAL);
  function stopStatusPolling() {
    poll.stop();
    pollCount = 0;
  }

  /** Forgets the instance's state. Returns a test of whether this round is still the newest. */
  function beginRound(): () => boolean {
    const own = ++round;
    stopStatusPolling();
    finding.value = undefined;
    databases.clear();
    loading.value = nodeId.value !== '';
    return () => own === round;
  }

  async function selectNode(id: string): Promise<void> {
    selectedContainer.value = '';
    nodeId.value = id;
    discoverResult.value = [];
    discoveryError.value = '';
    const isNewest = beginRound();
    if (!id) return;

    const { failed, hint } = engine.discovery;
    try {
      const found = await discoverInstances(engine.segment, id, failed);
      if (!isNewest()) return;
      discoverResult.value = found;
      selectedContainer.value = chooseInstance(engine, found);
    } catch (failure) {
      if (!isNewest()) return;
      discoveryError.value = cleanIpcError(failure, failed) + hint;
      toast.error(discoveryError.value);
    }
    loading.value = false;
    await check();
  }

  async function selectContainer(name: string): Promise<void> {
    if (name === selectedContainer.value) return;
    selectedContainer.value = name;
    await check();
  }

  async function check(): Promise<void> {
    if (!selectedContainer.value) return;
    const isNewest = beginRound();
    const found = await checkInstance(engine, instance.value);
    if (!isNewest()) return;
    finding.value = found;

    const { status, failure } = found;
    if (failure && !replyBehind(failure)) toast.failure(failure, '请求失败');
    if (phaseOf(engine, found) === 'ready') await enter();
    else if (status && engine.isStarting(status)) poll.start();
    if (isNewest()) loading.value = false;
  }

  const isReady = () => phase.value === 'ready';

  async function pollStatus(): Promise<void> {
    if (++pollCount > POLL_MAX_TIMES) return stopStatusPolling();
    const own = round;
    const status = await readServerStatus(instance.value).catch(() => undefined);
    // Polls may overtake each other, and an older one must not take "ready" back.
    if (!status || own !== round || !finding.value || isReady()) return;
    finding.value = { ...finding.value, status };
    if (!isReady()) return;
    stopStatusPolling();
    await enter();
  }

  function enter(): Promise<void> {
    rememberLogin(instance.value);
    return databases.load();
  }

  onScopeDispose(() => void selectNode(''));

  return {
    instance,
    availableContainers,
    inspectData: computed(() => finding.value?.inspectData),
    containerRunning: computed(() => !!finding.value && isRunning(finding.value)),
    isStuck: computed(() => !!finding.value?.isStuck),
    /** The instance's password and state have been read, as far as there are any. */
    isKnown: computed(() => !!finding.value && knowsSettings(engine, finding.value)),
    databases,
    phase,
    failureReason,
    loading,
    isShown,
    selectNode,
    selectContainer,
    pollStatus,
    refresh: () => (isReady() ? databases.load() : check()),
    retry: () => (discoveryError.value ? selectNode(nodeId.value) : check()),
    /** For what ends some time after the press: nothing happens when another instance is shown by then. */
    checkIfShown: (changed: NodeContainer) => (isShown(changed) ? check() : undefined),
    listIfShown: (changed: NodeContainer) => (isShown(changed) && isReady() ? databases.load() : undefined),
  };
}
