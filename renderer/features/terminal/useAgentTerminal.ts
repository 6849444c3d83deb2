import { computed, nextTick, onScopeDispose, ref, type Ref } from 'vue';
import { openAgentSocket } from './agentSocket';
import type { Emulator, TerminalSize } from './emulator';

/** The connection itself knows no limit: a dead host takes minutes to fail. */
const PATIENCE = 30_000;

const loadEmulator = () => import('./emulator');

export interface AgentTerminalOptions {
  nodeId: number;
  /** Asks the node for a terminal of this size. */
  subpath: (size: TerminalSize) => string;
  /** The type of the message that sends the node a new size; without it none is sent. */
  resizeType?: string;
  /** Text for a failure that brings none. */
  failed: string;
}

/** A shell or console of a node, drawn in a place of the page. Each connection gets a new emulator. */
export function useAgentTerminal(place: Readonly<Ref<HTMLElement | null>>) {
  const state = ref<'idle' | 'connecting' | 'connected'>('idle');
  const error = ref('');
  let socket: ReturnType<typeof openAgentSocket> | undefined;
  let emulator: Emulator | undefined;
  let patience: ReturnType<typeof setTimeout> | undefined;
  let attempts = 0;

  function settle(next: typeof state.value) {
    clearTimeout(patience);
    state.value = next;
  }

  async function connect({ nodeId, subpath, resizeType, failed }: AgentTerminalOptions) {
    disconnect();
    const attempt = attempts;
    error.value = '';
    settle('connecting');
    patience = setTimeout(() => {
      disconnect();
      error.value = '连接超时，节点没有应答';
    }, PATIENCE);

    const { openEmulator } = await loadEmulator();
    await nextTick();
    if (attempt !== attempts || !place.value) return;
    const sendSize = ({ rows, cols }: TerminalSize) => socket?.send({ type: resizeType, rows, cols });
    emulator?.dispose();
    const drawn = openEmulator(place.value, {
      onInput: (text) => socket?.send(text),
      onResize: resizeType ? sendSize : undefined,
    });
    emulator = drawn;
    socket = openAgentSocket(nodeId, subpath(drawn.size()), (event) => {
      switch (event.event) {
        case 'open':
          settle('connected');
          // The place may have changed since the node was asked.
          if (resizeType) sendSize(drawn.size());
          void nextTick(drawn.focus);
          return;
        case 'message':
          return drawn.write(event.data);
        case 'close':
          settle('idle');
          drawn.blur();
          return;
        case 'error':
          error.value = event.message || failed;
          if (state.value === 'connecting') settle('idle');
      }
    });
  }

  /** What was shown stays; what is typed goes nowhere. */
  function disconnect() {
    attempts++;
    socket?.close();
    socket = undefined;
    emulator?.blur();
    settle('idle');
  }

  /** Ends everything, whatever state it is in. */
  function leave() {
    disconnect();
    error.value = '';
    emulator?.dispose();
    emulator = undefined;
  }
  onScopeDispose(leave);

  return {
    isConnecting: computed(() => state.value === 'connecting'),
    isConnected: computed(() => state.value === 'connected'),
    error,
    connect,
    disconnect,
    leave,
    clear(): void {
      emulator?.clear();
      emulator?.focus();
    },
  };
}
