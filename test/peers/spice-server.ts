import { generateKeyPairSync } from 'node:crypto';
import { EventEmitter } from 'node:events';
import { pack, u16, u32 } from '../../main/spice/writer';
import type { AgentSocketAdapter } from '../../main/transport/agent-socket';

export const serverKeys = generateKeyPairSync('rsa', { modulusLength: 1024 });

export const linkHeader = (size: number) => pack(Buffer.from('REDQ'), u32(2), u32(2), u32(size));

/** With one capability word. */
export const linkReply = (error = 0) =>
  pack(
    linkHeader(182),
    u32(error),
    serverKeys.publicKey.export({ type: 'spki', format: 'der' }),
    ...[1, 0, 178, 0x0b].map(u32),
  );

export function message(type: number, ...fields: Buffer[]): Buffer {
  const body = pack(...fields);
  return pack(u16(type), u32(body.length), body);
}

/** The far end of one channel, for what a real server cannot be made to send. */
export function scriptedSocket() {
  const written: Buffer[] = [];
  const socket = Object.assign(new EventEmitter(), {
    written,
    destroyed: false,
    paused: false,
    write: (bytes: Buffer) => void written.push(bytes),
    pause: () => void (socket.paused = true),
    resume: () => void (socket.paused = false),
    destroy: () => void (socket.destroyed = true),
    /** Goes through the handshake, and forgets what the client wrote for it. */
    accept(): void {
      socket.emit('connect');
      socket.emit('data', linkReply());
      written.length = 0;
      socket.emit('data', u32(0));
    },
    send: (type: number, ...fields: Buffer[]) => void socket.emit('data', message(type, ...fields)),
    /** What the client has sent since the last call, as "type body", the body in hexadecimal. */
    take: () =>
      written.splice(0).map((bytes) => `${bytes.readUInt16LE()} ${bytes.toString('hex', 6)}`.trim()),
  });
  return socket as typeof socket & AgentSocketAdapter;
}
