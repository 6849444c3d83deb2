import { once } from 'node:events';
import { createServer } from 'node:net';

/** Below the ports that a system hands out by itself, so that no connection takes one before its server does. */
const [FIRST, COUNT] = [11_000, 20_000];

/** A port on loopback that nobody uses, for servers that cannot choose one themselves. */
export async function freePort(): Promise<number> {
  const port = FIRST + Math.floor(Math.random() * COUNT);
  const server = createServer().listen(port, '127.0.0.1');
  try {
    await once(server, 'listening');
  } catch {
    return freePort();
  }
  server.close();
  await once(server, 'close');
  return port;
}
