import { privateDecrypt } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { linkHeader, linkReply, message, scriptedSocket, serverKeys } from '../../test/peers/spice-server';
import { SpcChannel } from './channel';
import { CHANNEL_TYPE } from './link';
import { pack, u16, u32 } from './writer';

vi.mock('electron', () => import('../../test/electron-stub'));

const [SET_ACK, PING] = [3, 4];

function open() {
  const socket = scriptedSocket();
  const heard: string[] = [];
  new SpcChannel('display', CHANNEL_TYPE.DISPLAY, 7, {
    dial: () => socket,
    onReady: () => heard.push('ready'),
    onMessage: (type, body) => heard.push(`${type}:${body}`),
    onError: (error) => heard.push(error.message),
  });
  return { socket, heard };
}

test.for([1, 5, 1000])('links, authenticates and finds the messages in chunks of %i bytes', (size) => {
  const { socket, heard } = open();
  socket.emit('connect');
  const stream = pack(linkReply(), u32(0), message(101, Buffer.from('first')), message(102), message(103));
  for (let start = 0; start < stream.length; start += size)
    socket.emit('data', stream.subarray(start, start + size));

  expect(heard).toEqual(['ready', '101:first', '102:', '103:']);
  const [link, auth] = socket.written;
  expect(link).toEqual(pack(linkHeader(22), u32(7), Buffer.of(2, 0), ...[1, 0, 18, 0x0b].map(u32)));
  expect(auth!.readUInt32LE()).toBe(1);
  expect(privateDecrypt(serverKeys.privateKey, auth!.subarray(4))).toEqual(Buffer.of(0));
});

test.for([
  [
    '非 SPICE 明文链路 (magic=0x30315)，该端口可能是 TLS 或其他协议',
    Buffer.concat([Buffer.of(0x15, 3, 3)], 16),
  ],
  ['LinkReply 过短: 4', pack(linkHeader(4), u32(0))],
  ['LinkReply error=2', linkReply(2)],
  ['应答过大: 4294967295 字节', linkHeader(0xffff_ffff)],
  ['应答过大: 4000000000 字节', pack(linkReply(), u32(0), u16(101), u32(4_000_000_000))],
  ['认证被拒 (errorCode=8)', pack(linkReply(), u32(8), message(101))],
] as const)('ends once with "%s"', ([reason, reply]) => {
  const { socket, heard } = open();
  socket.emit('data', reply);
  socket.emit('close');
  expect(heard.filter((text) => text !== 'ready')).toEqual([`[display] ${reason}`]);
  expect(socket.destroyed).toBe(true);
});

test('acknowledges each window of messages, its own counted, and returns only the start of a ping', () => {
  const { socket, heard } = open();
  socket.accept();
  socket.send(SET_ACK, u32(9), u32(3));
  socket.send(PING, Buffer.alloc(12, 0xaa), Buffer.alloc(256_000));
  expect(socket.take()).toEqual(['1 09000000', `3 ${'aa'.repeat(12)}`]);
  for (let count = 3; count <= 8; count++) socket.send(101);
  expect(socket.take()).toEqual(['2', '2']);
  socket.send(SET_ACK, u32(10), u32(0));
  expect(socket.take()).toEqual(['1 0a000000']);
  expect(heard).toEqual(['ready', ...Array(6).fill('101:')]);
});
