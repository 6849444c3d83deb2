import { computed, nextTick, onScopeDispose, ref, type Ref } from 'vue';
import { openAgentSocket } from './agentSocket';
import type { Emulator, TerminalSize } from './emulator';

/** The connection itself knows no limit: a dead host takes minutes to fail. */
const PATIENCE = 30_000;

const loadEmulator = () => import('./emulator');

export interface AgentTerminalOptions extends TerminalSize {
  nodeId: number;
  subpath: string;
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
  let emulator: Promise<Emulator | undefined> | undefined;
  let patience: ReturnType<typeof setTimeout> | undefined;

  function settle(next: typeof state.value) {
    clearTimeout(patience);
    state.value = next;
  }

  async function draw({ rows, cols, resizeType }: AgentTerminalOptions): Promise<Emulator | undefined> {
    const previous = emulator;
    const opened = socket;
    const { openEmulator } = await loadEmulator();
    (await previous)?.dispose();
    // Only now, because from here to the emulator's focus no key can come between.
    if (socket === opened && state.value === 'connecting') settle('connected');
    await nextTick();
    if (!place.value) return;
    return openEmulator(place.value, {
      rows,
      cols,
      onInput: (text) => socket?.send(text),
      onResize: (size) => resizeType && socket?.send({ type: resizeType, rows: size.rows, cols: size.cols }),
    });
  }

  function connect(options: AgentTerminalOptions) {
    disconnect();
    error.value = '';
    settle('connecting');
    void loadEmulator();
    patience = setTimeout(() => {
      disconnect();
      error.value = '连接超时，节点没有应答';
    }, PATIENCE);
    socket = openAgentSocket(options.nodeId, options.subpath, (event) => {
      switch (event.event) {
        case 'open':
          emulator = draw(options);
          return;
        case 'message':
          return emulator?.then((drawn) => drawn?.write(event.data));
        case 'close':
          settle('idle');
          void emulator?.then((drawn) => drawn?.blur());
          return;
        case 'error':
          error.value = event.message || options.failed;
          if (state.value === 'connecting') settle('idle');
      }
    });
  }

  /** What was shown stays; what is typed goes nowhere. */
  function disconnect() {
    socket?.close();
    socket = undefined;
    settle('idle');
  }

  /** Ends everything, whatever state it is in. */
  function leave() {
    disconnect();
    error.value = '';
    void emulator?.then((drawn) => drawn?.dispose());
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
    clear: () => void emulator?.then((drawn) => drawn?.clear()),
  };
}
