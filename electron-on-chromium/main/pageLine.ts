import { randomBytes } from 'node:crypto';
import type { IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { WebSocketServer, type WebSocket } from 'ws';
import type { FromPage, ToPage } from '../messages';
import { once } from '../once';
import { decode, encode } from '../wire';

/** The line between a window's page and the main process. It is taken up anew whenever the page is loaded. */
export interface PageLine {
  address: Promise<string>;
  post(message: ToPage): void;
  close(): void;
}

interface OpenLine {
  receive(message: FromPage): void;
  opened(): void;
  socket?: WebSocket;
  waiting: Uint8Array[];
}

/** The key of a line is known only to the page that it was made for. */
const lines = new Map<string, OpenLine>();
const lineOf = ({ url = '' }: IncomingMessage) => lines.get(url.slice(1));

const server = once(async () => {
  const sockets = new WebSocketServer({
    host: '127.0.0.1',
    port: 0,
    perMessageDeflate: false,
    maxPayload: 2 ** 30,
    verifyClient: ({ req }: { req: IncomingMessage }) => lineOf(req) !== undefined,
  });
  sockets.on('connection', (socket, request) => {
    socket.on('error', () => {}); // the socket closes, and the next page opens another
    const line = lineOf(request)!;
    line.socket = socket;
    line.opened();
    socket.on('message', (message: Buffer) => line.receive(decode(message) as FromPage));
    for (const message of line.waiting.splice(0)) socket.send(message);
  });
  await new Promise((resolve) => sockets.once('listening', resolve));
  return (sockets.address() as AddressInfo).port;
});

export function openLine(receive: (message: FromPage) => void, opened: () => void): PageLine {
  const key = randomBytes(24).toString('hex');
  const line: OpenLine = { receive, opened, waiting: [] };
  lines.set(key, line);
  return {
    address: server().then((port) => `ws://127.0.0.1:${port}/${key}`),
    post(message) {
      const bytes = encode(message);
      if (line.socket?.readyState === 1) line.socket.send(bytes);
      else line.waiting.push(bytes);
    },
    close() {
      lines.delete(key);
      line.socket?.terminate();
    },
  };
}
