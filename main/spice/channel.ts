import { messageOf } from '../core/ipc';
import type { AgentSocketAdapter } from '../transport/agent-socket';
import { ByteQueue } from './byte-queue';
import {
  AUTH_MECHANISM_SPICE,
  buildLinkMess,
  COMMON_CAPABILITY,
  encryptTicket,
  LINK_HEADER_SIZE,
  parseLinkHeader,
  parseLinkReply,
  type ChannelType,
} from './link';
import { Reader } from './reader';
import { pack, u16, u32 } from './writer';

const SERVER = { SET_ACK: 3, PING: 4 } as const;
const CLIENT = { ACK_SYNC: 1, ACK: 2, PONG: 3 } as const;

const CAPABILITIES =
  COMMON_CAPABILITY.PROTOCOL_AUTH_SELECTION | COMMON_CAPABILITY.AUTH_SPICE | COMMON_CAPABILITY.MINI_HEADER;

/** Room for the largest picture without compression. */
const LARGEST_MESSAGE = 260 * 1024 * 1024;
const LARGEST_LINK_REPLY = 64 * 1024;
const AUTH_RESULT_SIZE = 4;
/** Type u16, size of the body u32. */
const MINI_HEADER_SIZE = 6;
/** Id u32, time u64. What follows in a PING measures the bandwidth; a server hangs up when it comes back. */
const PONG_SIZE = 12;

export interface SpcChannelOptions {
  dial(): AgentSocketAdapter;
  password?: string;
  /** Nothing may be sent before. */
  onReady(channel: SpcChannel): void;
  /** The handler may keep the body. */
  onMessage?(type: number, body: Buffer, channel: SpcChannel): void;
  onError(error: Error): void;
}

/** The bytes that a channel waits for, and what it does with them. A step throws to end the channel. */
interface Step {
  size: number;
  read(bytes: Buffer): void;
}

function checkSize(size: number, most: number): number {
  if (size > most) throw new Error(`应答过大: ${size} 字节`);
  return size;
}

/** One channel of SPICE 2.2 on a connection of its own. It answers acknowledgements and pings by itself. */
export class SpcChannel {
  readonly socket: AgentSocketAdapter;
  closed = false;

  readonly #name: string;
  readonly #options: SpcChannelOptions;
  readonly #received = new ByteQueue();
  #next: Step = { size: LINK_HEADER_SIZE, read: (header) => this.#readLinkHeader(header) };
  #authenticated = false;
  #ackWindow = 0;
  #messageCount = 0;

  constructor(name: string, type: ChannelType, connectionId: number, options: SpcChannelOptions) {
    this.#name = name;
    this.#options = options;
    this.socket = options.dial();
    this.socket.on('connect', () => this.send(buildLinkMess(connectionId, type, CAPABILITIES)));
    this.socket.on('data', (chunk) => this.#receive(chunk));
    this.socket.on('error', (error) => this.#fail(`socket: ${messageOf(error)}`));
    this.socket.on('close', () => this.#fail('连接被对端关闭'));
  }

  get ready(): boolean {
    return this.#authenticated && !this.closed;
  }

  send(bytes: Buffer): void {
    if (!this.closed) this.socket.write(bytes);
  }

  sendMessage(type: number, body: Buffer = pack()): void {
    this.send(pack(u16(type), u32(body.length), body));
  }

  /** No callback follows. */
  close(): void {
    this.closed = true;
    this.socket.destroy();
  }

  #fail(reason: string): void {
    if (this.closed) return;
    this.close();
    this.#options.onError(new Error(`[${this.#name}] ${reason}`));
  }

  #receive(chunk: Buffer): void {
    this.#received.push(chunk);
    try {
      while (!this.closed) {
        const bytes = this.#received.take(this.#next.size);
        if (!bytes) return;
        this.#next.read(bytes);
      }
    } catch (error) {
      this.#fail(messageOf(error));
    }
  }

  #readLinkHeader(header: Buffer): void {
    const size = checkSize(parseLinkHeader(header), LARGEST_LINK_REPLY);
    this.#next = { size, read: (body) => this.#readLinkReply(body) };
  }

  #readLinkReply(body: Buffer): void {
    const { error, pubKey } = parseLinkReply(body);
    if (error) throw new Error(`LinkReply error=${error}`);
    this.send(pack(u32(AUTH_MECHANISM_SPICE), encryptTicket(pubKey, this.#options.password ?? '')));
    this.#next = { size: AUTH_RESULT_SIZE, read: (result) => this.#readAuthResult(result) };
  }

  #readAuthResult(result: Buffer): void {
    const errorCode = new Reader(result).u32();
    if (errorCode) throw new Error(`认证被拒 (errorCode=${errorCode})`);
    this.#authenticated = true;
    this.#awaitMessage();
    this.#options.onReady(this);
  }

  #awaitMessage(): void {
    this.#next = { size: MINI_HEADER_SIZE, read: (header) => this.#readMiniHeader(header) };
  }

  #readMiniHeader(header: Buffer): void {
    const reader = new Reader(header);
    const type = reader.u16();
    const size = checkSize(reader.u32(), LARGEST_MESSAGE);
    this.#next = { size, read: (body) => this.#readMessage(type, body) };
  }

  #readMessage(type: number, body: Buffer): void {
    this.#awaitMessage();
    this.#messageCount++;
    if (type === SERVER.SET_ACK) this.#setAck(new Reader(body));
    if (type === SERVER.PING) this.sendMessage(CLIENT.PONG, body.subarray(0, PONG_SIZE));
    if (this.#ackWindow && this.#messageCount % this.#ackWindow === 0) this.sendMessage(CLIENT.ACK);
    if (type !== SERVER.SET_ACK && type !== SERVER.PING) this.#options.onMessage?.(type, body, this);
  }

  #setAck(reader: Reader): void {
    const generation = reader.u32();
    this.#ackWindow = reader.u32();
    this.sendMessage(CLIENT.ACK_SYNC, u32(generation));
  }
}
