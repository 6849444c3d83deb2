import type { ClientRequest } from 'node:http';

/** After "101 Switching Protocols" Node emits neither a response nor an error, and the caller would wait for ever. */
export function failOnUpgrade(request: ClientRequest): ClientRequest {
  return request.on('upgrade', (_reply, socket) => {
    socket.destroy();
    const error = new Error('对方意外地切换了协议（HTTP 101）');
    request.emit('error', Object.assign(error, { code: 'ERR_UNEXPECTED_UPGRADE' }));
  });
}
