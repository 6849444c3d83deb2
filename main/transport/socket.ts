import { EventEmitter } from 'node:events';
import { StringDecoder } from 'node:string_decoder';
import { WebSocket, type ClientOptions } from 'ws';
import { getClientCert } from '../certificate/authority';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { reasonOf } from '../core/reason';
import { resolveNodeAddress } from './address';
import { PROBE_AFTER_MS, tlsOf } from './exchange';

const TITLE = 'WS通道';

interface ConnectionEvents {
  open: [];
  /** Bytes on a binary connection, else text. */
  message: [data: string | Buffer];
  close: [code: number, reason: string];
  error: [error: NodeJS.ErrnoException];
}

export type WsConnection = ReturnType<typeof createWsConnection>;

let connectionCount = 0;

/** Opens a WebSocket to a node's agent in the background. */
export function createWsConnection(nodeId: number, subpath: string, { binary = false } = {}) {
  const id = ++connectionCount;
  const url = `wss://${resolveNodeAddress(nodeId)}/${subpath.replace(/^\/+/, '')}`;
  const events = new EventEmitter<ConnectionEvents>();
  let socket: WebSocket | undefined;
  let closed = false;

  function fail(what: string, error: NodeJS.ErrnoException): void {
    if (closed) return;
    const reason = reasonOf(error);
    logger.error(TITLE, `节点 ${nodeId} ${what}: ${reason}`);
    // An error that nobody listens for would end the program.
    if (events.listenerCount('error'))
      events.emit('error', Object.assign(new Error(reason, { cause: error }), { code: error.code }));
  }

  async function dial(): Promise<void> {
    const identity = await getClientCert();
    if (closed) return;
    // A compressed piece of a terminal's output may hold a thousand times what a page can show at once.
    // What ws passes on to the system's TLS, its typings know differently.
    const options = { ...tlsOf(identity), perMessageDeflate: false, skipUTF8Validation: true };
    socket = new WebSocket(url, options as unknown as ClientOptions);
    socket.on('upgrade', (reply) => reply.socket.setKeepAlive(true, PROBE_AFTER_MS));
    socket.on('open', () => {
      if (!closed) logger.info(TITLE, `节点 ${nodeId} 连接成功`);
      events.emit('open');
    });
    // A node sends a terminal's output as it reads it, also with a character cut in two.
    const decoder = new StringDecoder('utf8');
    socket.on('message', (data: Buffer) => events.emit('message', binary ? data : decoder.write(data)));
    socket.on('close', (code, reason) => events.emit('close', code, reason.toString()));
    socket.on('error', (error) => fail('连接错误', error));
  }

  dial().catch((error) => fail('连接失败', error));

  return Object.assign(events, {
    /** Never given twice while the program runs. */
    id,
    nodeId,
    binary,
    /** Drops the data while the connection is not open. */
    send(data: unknown): void {
      if (socket?.readyState !== WebSocket.OPEN) return;
      if (typeof data === 'string') socket.send(data);
      else socket.send(binary ? (data as Uint8Array) : JSON.stringify(data));
    },
    /** Lets the node wait with its next messages. */
    pause: () => socket?.pause(),
    resume: () => socket?.resume(),
    /** No event follows. */
    close(): void {
      closed = true;
      events.removeAllListeners();
      try {
        // A socket that rests would not hear the node's goodbye.
        socket?.resume();
        socket?.close();
      } catch (error) {
        logger.error(TITLE, `节点 ${nodeId} 关闭失败: ${messageOf(error)}`);
      }
    },
  });
}
