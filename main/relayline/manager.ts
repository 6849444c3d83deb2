/*
 * Keeps the forwards from local ports to node ports, each a proxy or a tunnel. A start is checked,
 * reserved, announced to the agent if it is a tunnel, and listed once its server listens; a stop
 * undoes the listing and closes the server. Running and starting forwards are kept apart, and new
 * starts are checked against both. The one exported instance holds this state.
 */
import { once } from 'node:events';
import type { RelaylineMapping, RelaylineMode } from '@bridge/relayline';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { reasonOf } from '../core/reason';
import { resolveNodeAddress } from '../transport/address';
import { configureAgentTunnel } from './agent-tunnel';
import { LOOPBACK, TITLE, type Listener } from './forward';
import { createProxy } from './proxy';
import { createTunnel } from './tunnel';

interface RelaylineEntry extends Listener {
  mapping: RelaylineMapping;
}

/**
 * The satisfies clause demands an entry for each mode.
 */
const MODES = {
  proxy: { create: createProxy, name: '转发', startFailed: '启动转发服务失败' },
  tunnel: { create: createTunnel, name: '透明转发', startFailed: '启动透明转发失败' },
} satisfies Record<RelaylineMode, unknown>;

async function listen(mapping: RelaylineMapping): Promise<Listener> {
  const { localPort, nodeId, remotePort, mode } = mapping;
  const { create, name, startFailed } = MODES[mode];
  const listener = create(mapping);
  try {
    // Rejects if an error event comes before listening, which turns a port in use into an
    // exception.
    await once(listener.server.listen(localPort, LOOPBACK), 'listening');
  } catch (error) {
    const isTaken = (error as NodeJS.ErrnoException).code === 'EADDRINUSE';
    const text = isTaken
      ? `本地端口 ${localPort} 被占用，请换一个端口`
      : `${startFailed}: ${reasonOf(error)}`;
    throw new Error(text, { cause: error });
  }
  // The wait above has removed its own error listener by now. Without this one, a later error
  // event would be thrown and could end the program.
  listener.server.on('error', (error) =>
    logger.error(TITLE, `${name}服务运行错误 端口${localPort}: ${messageOf(error)}`),
  );
  logger.info(TITLE, `${name}已启动: ${LOOPBACK}:${localPort} → 节点${nodeId}:${remotePort}`);
  return listener;
}

/** The forwards from ports of the desktop to ports of nodes. They live in memory only. */
class RelaylineManager {
  /** By local port. */
  readonly #mappings = new Map<number, RelaylineEntry>();
  /** Not listed yet, but their port and their node's one tunnel are taken. */
  readonly #starting = new Set<RelaylineMapping>();

  start(localPort: number, nodeId: number, remotePort: number): Promise<void> {
    return this.#open({ localPort, nodeId, remotePort, mode: 'proxy' });
  }

  startTunnel(localPort: number, nodeId: number, remotePort: number): Promise<void> {
    return this.#open({ localPort, nodeId, remotePort, mode: 'tunnel' });
  }

  /** Resolves once the port is free again. The agent is told nothing. */
  async stop(localPort: number): Promise<void> {
    const entry = this.#mappings.get(localPort);
    if (!entry) throw new Error(`本地端口 ${localPort} 未启用转发`);
    this.#mappings.delete(localPort);
    // A server reports its close only after its last connection has ended, so without this an open
    // connection would hold up the stop.
    entry.disconnect();
    await new Promise((resolve) => entry.server.close(resolve));
    logger.info(TITLE, `转发已停止: ${LOOPBACK}:${localPort}`);
  }

  /** Never fails. */
  async stopAll(): Promise<void> {
    // Each stop catches its own failure, so one that fails does not keep the others from being
    // awaited.
    const stops = [...this.#mappings.keys()].map((port) =>
      this.stop(port).catch((error) => logger.error(TITLE, `停止转发 ${port} 失败: ${messageOf(error)}`)),
    );
    await Promise.all(stops);
  }

  list(): RelaylineMapping[] {
    // Copies, so that a caller cannot change the mappings held here.
    return [...this.#mappings.values()].map(({ mapping }) => ({ ...mapping }));
  }

  #check({ localPort, nodeId, mode }: RelaylineMapping): void {
    const others = [...this.list(), ...this.#starting];
    if (others.some((other) => other.localPort === localPort))
      throw new Error(`本地端口 ${localPort} 已被其他转发占用`);
    // Called only for its error: an unknown node is refused before the port is reserved.
    resolveNodeAddress(nodeId);
    const tunnel = others.find((other) => other.mode === 'tunnel' && other.nodeId === nodeId);
    if (mode === 'tunnel' && tunnel)
      throw new Error(`节点 ${nodeId} 已有透明转发（本地端口 ${tunnel.localPort}），每节点同时仅支持一条`);
  }

  async #open(mapping: RelaylineMapping): Promise<void> {
    this.#check(mapping);
    // No await separates this from the check, so overlapping starts cannot both pass. Of two
    // tunnels to node 1, the second finds the first here and fails before the agent hears of its
    // port.
    this.#starting.add(mapping);
    try {
      // The agent comes first, so its refusal leaves no local port open.
      if (mapping.mode === 'tunnel') await configureAgentTunnel(mapping.nodeId, mapping.remotePort);
      this.#mappings.set(mapping.localPort, { mapping, ...(await listen(mapping)) });
    } finally {
      // Runs after a failure too, which frees the port for another try. After a success the
      // forward is already listed, so its port is never unclaimed in between.
      this.#starting.delete(mapping);
    }
  }
}

export const relaylineManager = new RelaylineManager();
