import { setTimeout as pause } from 'node:timers/promises';
import { valueOf } from '@bridge/json';
import type { HttpForwardOptions, HttpHeaders, TransportResult } from '@bridge/transport';
import { reasonOf } from '../core/reason';
import { exchange, IdleTooLong, readWhole, type Outgoing, type Peer } from './exchange';
import { hasMoreValues, replyLimitOf } from './reply-limits';

export interface HttpForwardResult {
  status: number;
  headers: HttpHeaders;
  /** The text of a JSON reply, the base64 text of any other. */
  body: string;
}

/** What differs from one kind of peer to the next. */
export interface ForwardRules {
  /** The longest idle time that a caller can ask for, in milliseconds. */
  longest: number;
  failed: string;
  timedOut: string;
}

const DEFAULT_IDLE_LIMIT = 30_000;
/** From this size on, the windows would feel it if all were done in one go. */
const LONG_REPLY = 2 ** 20;

/** The path as a URL writes it, with one slash before it; a query stays. */
export function requestPath(path = '/'): string {
  const [, before = '', query = ''] = /^\/*([^?]*)(.*)$/s.exec(path) ?? [];
  const url = new URL('https://node');
  url.pathname = before;
  url.search = query;
  return url.pathname + url.search;
}

/** The caller's headers without those that belong to the connection. */
export const ownHeaders = (headers: Record<string, string> = {}) =>
  Object.fromEntries(
    Object.entries(headers).filter(([name]) => !/^(host|connection|content-length)$/i.test(name)),
  );

function bytesOf(body: unknown): Uint8Array {
  if (body instanceof Uint8Array) return body;
  if (body instanceof ArrayBuffer) return new Uint8Array(body);
  return Buffer.from(typeof body === 'object' ? JSON.stringify(body) : String(body));
}

function withBody(headers: Record<string, string>, body: unknown): Pick<Outgoing, 'headers' | 'body'> {
  if (body === undefined || body === null) return { headers };
  const bytes = bytesOf(body);
  const typed = !bytes.length || Object.keys(headers).some((name) => name.toLowerCase() === 'content-type');
  return {
    headers: {
      ...headers,
      ...(!typed && { 'content-type': 'application/json' }),
      'content-length': bytes.length,
    },
    body: bytes,
  };
}

const isJson = (headers: HttpHeaders) => String(headers['content-type']).includes('application/json');

/** One request with its whole reply, whatever its status. */
export async function forward(
  peer: Peer,
  { method = 'GET', path, headers, body, timeout }: HttpForwardOptions,
  { longest, failed, timedOut }: ForwardRules,
): Promise<HttpForwardResult> {
  try {
    const target = requestPath(path);
    const reply = await exchange(peer, {
      method,
      path: target,
      ...withBody(ownHeaders(headers), body),
      idleLimit: Math.min(Number(timeout) || DEFAULT_IDLE_LIMIT, longest),
    });
    const limit = replyLimitOf(target);
    const whole = await readWhole(reply, limit.bytes);
    if (isJson(reply.headers) && hasMoreValues(whole, limit.values)) throw new Error('应答过大，条目过多');
    if (whole.length > LONG_REPLY) await pause();
    const text = whole.toString(isJson(reply.headers) ? 'utf8' : 'base64');
    return { status: reply.statusCode!, headers: reply.headers, body: text };
  } catch (error) {
    throw new Error(error instanceof IdleTooLong ? timedOut : failed + reasonOf(error), { cause: error });
  }
}

/** What a window gets of a reply: the value of a JSON body instead of its text, unless that is long. */
export function toTransportResult({ status, headers, body }: HttpForwardResult): TransportResult {
  if (!isJson(headers)) return { status, headers, body };
  if (body.length > LONG_REPLY) return { status, headers, body: undefined, json: body };
  return { status, headers, body: valueOf(body || 'null') };
}
