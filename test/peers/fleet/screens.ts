import { connect, type NetConnectOpts } from 'node:net';
import type { WebSocket } from 'ws';

export const SCREEN_PATH = '/virt/instances/:name/vnc/ws';

/** Joins a WebSocket to a SPICE server as an agent does, in frames of at most this size. */
export function joinToScreen(socket: WebSocket, server: NetConnectOpts, frameSize = 64 * 1024): void {
  const screen = connect(server).setNoDelay();
  screen.on('data', (bytes) => {
    let start = 0;
    for (; start + frameSize < bytes.length; start += frameSize)
      socket.send(bytes.subarray(start, start + frameSize));
    // A console that rests makes the server rest.
    screen.pause();
    socket.send(bytes.subarray(start), () => screen.resume());
  });
  // "close" follows.
  screen.on('error', () => {});
  screen.on('close', () => socket.close());
  socket.on('message', (bytes: Buffer) => screen.write(bytes));
  socket.on('close', () => screen.destroy());
}
