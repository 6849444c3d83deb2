import type { Server, Socket } from 'node:net';
import type { RelaylineMapping } from '@bridge/relayline';
import { reasonOf } from '../core/reason';
import { IdleTooLong } from '../transport/exchange';

export const TITLE = 'Relayline';
export const LOOPBACK = '127.0.0.1';

/** The local end of a forward, of either mode. */
export interface Listener {
  /** Not listening yet. */
  server: Server;
  /** Ends every connection at once, the local ones and those to the agent. */
  disconnect(): void;
}

/** Both ends of a forward, for the log. */
export const routeOf = ({ localPort, nodeId, remotePort }: RelaylineMapping) =>
  `${LOOPBACK}:${localPort}→节点${nodeId}:${remotePort}`;

export const whyAgentFailed = (error: unknown) =>
  error instanceof IdleTooLong ? '请求被控节点超时' : reasonOf(error);

/** Resets a local connection: after an orderly close its client could take half an answer for a whole one. */
export function cutOff(local: Socket): void {
  // The system refuses to reset a connection that it is shutting down.
  if (local.writableEnded) local.destroy();
  else local.resetAndDestroy();
}
