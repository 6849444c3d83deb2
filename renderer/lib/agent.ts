import type { HttpForwardOptions, TransportResult } from '@bridge/transport';
import { isLegacyAgentResponse } from './useAgentCompat';
import { cleanIpcError } from './feedback';

/** What wraps nearly every reply of a node agent and of the L2 master. */
export interface AgentReply<Data = unknown> {
  success: boolean;
  message?: string;
  /** Stands for `message` in the replies about files. */
  error?: string;
  data?: Data;
}

export interface AskOptions extends Pick<HttpForwardOptions, 'headers' | 'timeout'> {
  /** Text for a failure that brings none. */
  failed?: string;
  /** Text when the server is too old to know the path. */
  legacy?: string;
  /** A reply outside 2xx says `failed`, whatever words it brings. */
  terse?: boolean;
  /** For the rare DELETE that has one. */
  body?: unknown;
}

/** A text alone is what to say when a failure brings no words. */
type Ask = string | AskOptions;

const optionsOf = (ask: Ask = {}): AskOptions => (typeof ask === 'string' ? { failed: ask } : ask);

export const isSuccess = (status: number) => status >= 200 && status < 300;

/** The reply behind a failed call, for those who must know its status; none when no reply came. */
export function replyBehind(failure: unknown): TransportResult | undefined {
  const cause = failure instanceof Error ? failure.cause : undefined;
  return cause && typeof cause === 'object' && 'status' in cause ? (cause as TransportResult) : undefined;
}

/** What a reply's envelope holds, or a failure in the operator's words. */
function open<Reply extends AgentReply>(
  result: TransportResult,
  isGood: (status: number) => boolean,
  { failed = '请求失败', legacy, terse }: AskOptions,
): Reply {
  const reply = result.body as Partial<Reply> | string | null;
  const envelope = typeof reply === 'object' ? reply : null;
  if (isGood(result.status) && envelope?.success === true) return envelope as Reply;

  const words = terse && !isSuccess(result.status) ? '' : envelope?.message || envelope?.error;
  const text = (legacy && isLegacyAgentResponse(result) ? legacy : words) || failed;
  throw new Error(text, { cause: result });
}

/** Pages hold reactive objects, which cannot cross the bridge; their JSON text can. */
const crossing = (body: unknown) =>
  typeof body === 'string' || body instanceof Uint8Array || body === undefined ? body : JSON.stringify(body);

function client(
  send: (options: HttpForwardOptions) => Promise<TransportResult>,
  isGood: (status: number) => boolean,
) {
  /** The reply as it came, whatever its status; fails only when none came. */
  async function raw(method: string, path: string, ask?: Ask): Promise<TransportResult> {
    const { failed = '请求失败', body, headers, timeout } = optionsOf(ask);
    try {
      return await send({ method, path, headers, timeout, body: crossing(body) });
    } catch (failure) {
      throw new Error(cleanIpcError(failure, failed), { cause: failure });
    }
  }

  /** The whole envelope, for replies that carry something beside `data`. */
  async function reply<Reply extends AgentReply>(method: string, path: string, ask?: Ask): Promise<Reply> {
    return open<Reply>(await raw(method, path, ask), isGood, optionsOf(ask));
  }

  const without =
    (method: string) =>
    async <Data>(path: string, ask?: Ask) =>
      (await reply(method, path, ask)).data as Data;
  const withBody =
    (method: string) =>
    async <Data>(path: string, body?: unknown, ask?: Ask) =>
      (await reply(method, path, { ...optionsOf(ask), body })).data as Data;

  return {
    get: without('GET'),
    delete: without('DELETE'),
    post: withBody('POST'),
    put: withBody('PUT'),
    patch: withBody('PATCH'),
    reply,
    raw,
  };
}

export type AgentClient = ReturnType<typeof client>;

/**
 * The agent of one node. `agent(5).get<Container[]>('/containers', '读取容器列表失败')` answers the reply's data;
 * anything but a success throws an error whose message is for the operator.
 */
export const agent = (
  nodeId: number | string,
  isGood: (status: number) => boolean = isSuccess,
): AgentClient => client((options) => api.transportHttp(Number(nodeId), options), isGood);

/** For replies whose envelope alone tells how it went. */
export const anyStatus = () => true;

/** The L2 master, read the same way. Its replies count only with status 200, unless told otherwise. */
export const l2 = (isGood: (status: number) => boolean = (status) => status === 200): AgentClient =>
  client((options) => api.l2Http(options), isGood);
