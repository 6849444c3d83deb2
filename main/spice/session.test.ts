import { afterEach, expect, test, vi } from 'vitest';
import type { SpiceDrawOp } from '@bridge/spice';
import { scriptedSocket } from '../../test/peers/spice-server';
import { logger } from '../core/logger';
import { dialAgentWs } from '../transport/agent-socket';
import { SCREEN_TIMEOUT, SpiceSession } from './session';
import { i32, pack, u16, u32, u64, u8 } from './writer';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../transport/agent-socket');

const [MAIN_INIT, MOUSE_MODE] = [103, 105];
const [SERVER_MODE, CLIENT_MODE, BOTH_MODES] = [1, 2, 3];
const [CURSOR_SET, CURSOR_MOVE, CURSOR_HIDE, CURSOR_INVAL_ONE] = [103, 104, 105, 107];

afterEach(() => void vi.useRealTimers());

/** A session whose four channels are up, in server mode unless told otherwise. */
function connect(supported = SERVER_MODE, current = SERVER_MODE) {
  const [main, inputs, display, cursor] = [
    scriptedSocket(),
    scriptedSocket(),
    scriptedSocket(),
    scriptedSocket(),
  ];
  const sockets = [main, inputs, display, cursor];
  for (const socket of sockets) vi.mocked(dialAgentWs).mockReturnValueOnce(socket);
  const warnings: string[] = [];
  vi.spyOn(logger, 'warning').mockImplementation((_title, text) => void warnings.push(String(text)));
  const ops: SpiceDrawOp[] = [];
  const statuses: string[] = [];
  const session = new SpiceSession(
    { nodeId: '1', instanceName: 'vm' },
    { onOp: (op) => ops.push(op), onStatus: (state, message) => statuses.push(`${state} ${message}`) },
  );
  session.start();
  main.accept();
  main.send(MAIN_INIT, ...[7, 1, supported, current].map(u32));
  session.handleInput({ t: 'key', code: 'KeyA', down: true });
  expect(inputs.written, 'input before the handshake').toEqual([]);
  session.handleInput({ t: 'release' });
  for (const socket of [inputs, display, cursor]) socket.accept();
  ops.length = 0;
  return { session, sockets, main, inputs, display, cursor, ops, statuses, warnings };
}

test('a channel that fails ends the session once, with its typing', () => {
  vi.useFakeTimers();
  const { session, sockets, inputs, cursor, statuses } = connect();
  const timers = vi.getTimerCount();
  session.handleInput({ t: 'type', text: 'abc' });
  cursor.emit('error', Object.assign(new Error('连接中断（read ECONNRESET）'), { code: 'ECONNRESET' }));
  inputs.emit('close');
  expect(statuses).toEqual([
    'connecting 连接 vm 的图形控制台…',
    'connected 已连接',
    'closed [cursor] socket: 连接中断（read ECONNRESET）',
  ]);
  expect(sockets.every((socket) => socket.destroyed)).toBe(true);
  expect(vi.getTimerCount()).toBe(timers);
});

test('a screen that never answers ends the session, and one that answers stays', () => {
  vi.useFakeTimers();
  vi.mocked(dialAgentWs).mockReturnValueOnce(scriptedSocket());
  const statuses: string[] = [];
  const silent = { onOp: () => {}, onStatus: (_state: string, message: string) => statuses.push(message) };
  new SpiceSession({ nodeId: '1', instanceName: 'vm' }, silent).start();
  vi.advanceTimersByTime(SCREEN_TIMEOUT);
  expect(statuses.at(-1)).toBe('图形控制台 30 秒内没有应答');

  const answered = connect();
  vi.advanceTimersByTime(2 * SCREEN_TIMEOUT);
  expect(answered.statuses.at(-1)).toBe('connected 已连接');
});

test('asks for client mode, and works in the mode that the server is in', () => {
  const { session, main, inputs } = connect(BOTH_MODES, SERVER_MODE);
  function move() {
    session.handleInput({ t: 'motion', dx: -1.9, dy: 2 });
    session.handleInput({ t: 'abs', x: 16.5, y: 32 });
    return inputs.take();
  }
  expect(main.take()).toEqual(['104', '105 0200']);
  expect(move()).toEqual(['111 ffffffff020000000000']);
  main.send(MOUSE_MODE, u16(BOTH_MODES), u16(CLIENT_MODE));
  expect(move()).toEqual(['112 1000000020000000000000']);
  main.send(MOUSE_MODE, u16(SERVER_MODE), u16(SERVER_MODE));
  expect(move()).toEqual(['111 ffffffff020000000000']);
  expect(main.take()).toEqual([]);
});

test('a button carries the state of all, and is followed by the position; one that cannot be sent is logged', () => {
  const { session, inputs, warnings } = connect(BOTH_MODES, CLIENT_MODE);
  session.handleInput({ t: 'button', button: 1, down: true });
  session.handleInput({ t: 'abs', x: -1, y: 0 });
  session.handleInput({ t: 'abs', x: 1, y: 2 });
  session.handleInput({ t: 'button', button: 3, down: true });
  expect(inputs.take()).toEqual([
    '113 010100',
    '112 0100000002000000010000',
    '113 030500',
    '112 0100000002000000050000',
  ]);
  expect(warnings).toEqual([expect.stringMatching(/^输入转发失败: /)]);
});

test('types a character every 8 ms and at most 4096; a new text replaces the old', () => {
  vi.useFakeTimers();
  const { session, inputs } = connect();
  const typedWithin = (milliseconds: number) => (vi.advanceTimersByTime(milliseconds), inputs.take());
  session.handleInput({ t: 'type', text: 'éabc' });
  expect(typedWithin(15)).toEqual([]);
  expect(typedWithin(1)).toEqual(['101 1e000000', '102 9e000000']);
  session.handleInput({ t: 'type', text: ' '.repeat(5000) });
  expect(typedWithin(60_000)).toEqual(Array(4096).fill(['101 39000000', '102 b9000000']).flat());
});

test('a slow window rests the display channel alone', () => {
  const { session, sockets } = connect();
  session.pause();
  expect(sockets.map((socket) => socket.paused)).toEqual([false, false, true, false]);
  session.resume();
  expect(sockets.some((socket) => socket.paused)).toBe(false);
});

const AREA = pack(...[0, 0, 1, 1].map(i32));
/** Surface 0, no clip: 21 bytes. */
const BASE = pack(u32(0), AREA, u8(0));
const SOLID = pack(u8(1), u32(0x010203));
const PATTERN = pack(u8(2), Buffer.alloc(12, 1));
const imageOfType = (type: number) => pack(u64(1), u8(type), u8(0), u32(1), u32(1));
const warn = (msg: string) => [{ op: 'warn', msg }];

// prettier-ignore
test.for<[string, number, Buffer[], object[]]>([
  ['a video', 123, [], warn('收到视频流消息（未支持视频流，动画区域可能残影）')],
  ['a blend', 305, [], warn('draw 指令 type=305 暂不支持')],
  ['a pattern fill', 302, [BASE, PATTERN], warn('图案刷填充暂不支持')],
  ['a QUIC image', 304, [BASE, u32(41), AREA, imageOfType(1)], warn('不支持的图像编码 type=1（QUIC/GLZ/JPEG 等未实现）')],
  ['an opaque draw with a pattern', 303, [BASE, u32(56), AREA, PATTERN, u16(8), imageOfType(104), u32(5)], [{ op: 'blitsurface', srcS: 5 }]],
  ['a styled line', 310, [BASE, u32(36), u8(8), u8(2), u32(99), SOLID, u32(1), u8(3), u32(1), i32(24), i32(-16)], [{ op: 'stroke', color: [1, 2, 3], segs: [{ flags: 3, pts: [1.5, -1] }] }]],
  ['an unknown message', 999, [], []],
])('the display takes %s', ([, type, fields, expected]) => {
  const { display, ops } = connect();
  display.send(type, ...fields);
  expect(ops).toMatchObject(expected);
});

// prettier-ignore
test.for<[string, number, Buffer[]]>([
  ['four billion clip rectangles', 302, [u32(0), AREA, u8(1), u32(0xffffffff), AREA]],
  ['an image beyond the end', 304, [BASE, u32(5000), AREA]],
  ['a path that ends early', 310, [BASE, u32(31), u8(0), SOLID, u32(2), u8(3), u32(0)]],
  ['a glyph without its rows', 311, [BASE, u32(47), AREA, SOLID, u8(0), u16(1), u8(1), AREA, u16(8), u16(16)]],
  ['a surface of gigabytes', 314, [u32(0), u32(60_000), u32(60_000)]],
])('a message with %s is dropped, and the session goes on', ([, type, fields]) => {
  const { display, ops, warnings } = connect();
  display.send(type, ...fields);
  display.send(306, BASE);
  expect(warnings).toEqual([expect.stringContaining(`display 消息 type=${type} 解析失败: `)]);
  expect(ops).toEqual([{ op: 'fill', s: 0, rect: [0, 0, 1, 1], color: [0, 0, 0], clip: null }]);
});

test('a pointer that is hidden, forgotten or of another type is not shown, wherever the mouse goes', () => {
  const { session, cursor, ops, warnings } = connect(BOTH_MODES, CLIENT_MODE);
  const [KEEP, KEPT] = [2, 4];
  function shownAfter(type: number, ...fields: Buffer[]): boolean {
    cursor.send(type, ...fields);
    session.handleInput({ t: 'abs', x: 5, y: 5 });
    return ops.at(-1)!.op !== 'cursorhide';
  }
  const shape = (visible: number, flags: number, type = 0) =>
    pack(
      u32(0),
      u8(visible),
      u16(flags),
      u64(9),
      u8(type),
      ...[1, 1, 0, 0].map(u16),
      flags & KEPT ? pack() : u32(1),
    );

  expect(shownAfter(CURSOR_SET, shape(0, KEEP))).toBe(false);
  expect(shownAfter(CURSOR_MOVE, u32(0))).toBe(true);
  expect(shownAfter(CURSOR_HIDE)).toBe(false);
  expect(shownAfter(CURSOR_SET, shape(1, KEPT))).toBe(true);
  cursor.send(CURSOR_INVAL_ONE, u64(9));
  expect(shownAfter(CURSOR_SET, shape(1, KEPT))).toBe(false);
  expect(shownAfter(CURSOR_SET, shape(1, 0, 1))).toBe(false);
  expect(warnings).toEqual(['未支持的光标类型 type=1（仅支持 ALPHA 光标）']);
});
