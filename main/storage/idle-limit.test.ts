import { once } from 'node:events';
import { createServer, type AddressInfo, type Server, type Socket } from 'node:net';
import { afterEach, expect, test } from 'vitest';
import { createS3Client } from './s3-client';
import { createWebdavClient } from './webdav-client';

let server: Server;
const sockets = new Set<Socket>();
afterEach(() => {
  sockets.forEach((socket) => socket.destroy());
  server.close();
});

/** A storage that takes every request and does with it what `answer` says. */
async function storage(answer: (socket: Socket) => void): Promise<string> {
  server = createServer((socket) => {
    sockets.add(socket.on('error', () => {}));
    socket.once('data', () => answer(socket));
  }).listen(0, '127.0.0.1');
  await once(server, 'listening');
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
}

const HALF = 'HTTP/1.1 200 OK\r\nContent-Length: 100\r\n\r\nthe first bytes';
const UPGRADE = 'HTTP/1.1 101 Switching Protocols\r\nConnection: Upgrade\r\nUpgrade: h2c\r\n\r\n';

const readers = {
  async s3(endpoint: string) {
    const config = {
      region: 'auto',
      accessKeyId: 'a',
      secretAccessKey: 'b',
      bucket: 'c',
      forcePathStyle: true,
    };
    const client = await createS3Client({ ...config, endpoint }, { idleLimit: 200 });
    const { Body } = await client.getObject({ Bucket: 'c', Key: 'd' });
    return Body!.transformToByteArray();
  },
  async webdav(url: string) {
    const client = await createWebdavClient({ url, username: 'a', password: 'b' }, { idleLimit: 200 });
    return client.getFileContents('/d');
  },
};

test.each([
  ['s3', 'never answers', () => {}],
  ['s3', 'stops in the middle', (socket: Socket) => socket.write(HALF)],
  ['s3', 'hangs up in the middle', (socket: Socket) => socket.end(HALF)],
  ['s3', 'switches protocols', (socket: Socket) => socket.write(UPGRADE)],
  ['webdav', 'never answers', () => {}],
  ['webdav', 'stops in the middle', (socket: Socket) => socket.write(HALF)],
  ['webdav', 'hangs up in the middle', (socket: Socket) => socket.end(HALF)],
  ['webdav', 'switches protocols', (socket: Socket) => socket.write(UPGRADE)],
] as const)('%s storage that %s is a failure', async (kind, _, answer) => {
  await expect(readers[kind](await storage(answer))).rejects.toThrow();
});
