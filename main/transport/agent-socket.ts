import { EventEmitter } from 'node:events';
import { createWsConnection } from './socket';

interface SocketEvents {
  /** Open; what was written before has been sent. */
  connect: [];
  data: [bytes: Buffer];
  error: [error: NodeJS.ErrnoException];
  close: [];
}

export type AgentSocketAdapter = ReturnType<typeof dialAgentWs>;

/** A byte stream to a node's agent, one binary message for each write. Connects in the background. */
export function dialAgentWs(nodeId: number, subpath: string) {
  const connection = createWsConnection(nodeId, subpath, { binary: true });
  const events = new EventEmitter<SocketEvents>();
  let waiting: Uint8Array[] | null = [];

  connection.on('open', () => {
    waiting?.forEach(connection.send);
    waiting = null;
    events.emit('connect');
  });
  connection.on('message', (data) => events.emit('data', data as Buffer));
  connection.on('error', (error) => {
    waiting = null;
    if (events.listenerCount('error')) events.emit('error', error);
  });
  connection.on('close', () => {
    waiting = null;
    events.emit('close');
  });

  return Object.assign(events, {
    write(bytes: Uint8Array): void {
      if (waiting) waiting.push(bytes);
      else connection.send(bytes);
    },
    pause: connection.pause,
    resume: connection.resume,
    /** No event follows. */
    destroy(): void {
      waiting = null;
      events.removeAllListeners();
      connection.close();
    },
  });
}
