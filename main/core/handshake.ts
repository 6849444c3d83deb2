import type { Socket } from 'node:net';
import { TLSSocket } from 'node:tls';

/**
 * Calls `onTimeout` when a new connection is not secure within so many milliseconds. The socket's own limit would wait
 * twice as long for a host that accepts the connection and never speaks, as a frozen program does.
 */
export function limitHandshake(socket: Socket, milliseconds: number, onTimeout: () => void): void {
  if (!(socket instanceof TLSSocket)) return;
  const timer = setTimeout(onTimeout, milliseconds);
  const clear = () => clearTimeout(timer);
  socket.once('secureConnect', clear).once('close', clear);
}
