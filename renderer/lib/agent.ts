import { valueOf } from '@bridge/json';
import type { HttpForwardOptions, TransportResult } from '@bridge/transport';
import { cleanIpcError } from './feedback';
import { isLegacyAgentResponse } from './useAgentCompat';

/** What wraps nearly every reply of a node agent and of the L2 master. */
export interface AgentReply<Data = unknown> {
  success: boolean;
  message?: string;
  /** The replies about files have this in place of `message`. */
  error?: string;
  data?: Data;
}

export interface RequestOptions extends Pick<HttpForwardOptions, 'headers' | 'timeout'> {
  /** The error message when the failure has none. */
  failed?: string;
  /** Takes the place of `failed` when a reply came; as a function it can name the reply's HTTP status. */
  refused?: string | ((status: number) => string);
  /** Stands before the error message only when no reply came. */
  noReplyPrefix?: string;
  /** Reads the reply's `error` before its `message`: always, or with some statuses. */
  preferError?: boolean | ((status: number) => boolean);
  /** The error message when the server is too old to know the path. */
  legacy?: string;
  /** The error message for status 502, whatever the reply says: a proxy could not reach the server. */
  badGateway?: string;
  /** A reply outside 2xx fails with `failed`, whatever message it has. */
  ignoreErrorBody?: boolean;
  /** A good HTTP status is a success, unless the body says `success: false`. */
  statusOnly?: boolean;
  /** For the rare DELETE that has one. */
  body?: unknown;
}

/** A text alone is `failed`. */
type Options = string | RequestOptions;

const optionsOf = (options: Options = {}): RequestOptions =>
  typeof options === 'string' ? { failed: options } : options;

export const BAD_GATEWAY = 502;

export const isSuccess = (status: number) => status >= 200 && status < 300;

/** For `refused`, where a refusal without a message is told by its status. */
export const httpStatus = (status: number) => `HTTP ${status}`;

/** The reply behind a failed call, for those who must know its status; none when no reply came. */
export function replyBehind(failure: unknown): TransportResult | undefined {
  const cause = failure instanceof Error ? failure.cause : undefined;
  return cause && typeof cause === 'object' && 'status' in cause ? (cause as TransportResult) : undefined;
}

/** Returns the envelope of a successful reply; throws an error for the operator otherwise. */
function open<Reply extends AgentReply>(
  result: TransportResult,
  isGood: (status: number) => boolean,
  {
    failed = '请求失败',
    refused,
    preferError,
    legacy,
    badGateway,
    ignoreErrorBody,
    statusOnly,
  }: RequestOptions,
): Reply {
  if (badGateway && result.status === BAD_GATEWAY) throw new Error(badGateway, { cause: result });
  const reply = result.body as Partial<Reply> | string | null;
  const envelope = typeof reply === 'object' ? reply : null;
  const succeeded = statusOnly ? envelope?.success !== false : envelope?.success === true;
  if (isGood(result.status) && succeeded) return (envelope ?? {}) as Reply;

  if (legacy && isLegacyAgentResponse(result)) throw new Error(legacy, { cause: result });
  const { message, error } = (ignoreErrorBody && !isSuccess(result.status) ? null : envelope) ?? {};
  const errorFirst = typeof preferError === 'function' ? preferError(result.status) : preferError;
  const reason = errorFirst ? error || message : message || error;
  const fallback = typeof refused === 'function' ? refused(result.status) : refused;
  throw new Error(reason || fallback || failed, { cause: result });
}

/** Judges an agent's reply that a channel of the main process passed on. */
export const openReply = (result: TransportResult, options?: Options) =>
  open(result, isSuccess, optionsOf(options));

/** Pages hold reactive objects, which cannot cross the bridge; their JSON text can. */
const crossing = (body: unknown) =>
  typeof body === 'string' || body instanceof Uint8Array || body === undefined ? body : JSON.stringify(body);

function client(
  send: (options: HttpForwardOptions) => Promise<TransportResult>,
  isGood: (status: number) => boolean,
) {
  /** The reply as it came, whatever its status; fails only when none came. */
  async function raw(method: string, path: string, options?: Options): Promise<TransportResult> {
    const { failed = '请求失败', noReplyPrefix = '', body, headers, timeout } = optionsOf(options);
    try {
      const { json, ...result } = await send({ method, path, headers, timeout, body: crossing(body) });
      return json ? { ...result, body: valueOf(json) } : result;
    } catch (failure) {
      throw new Error(noReplyPrefix + cleanIpcError(failure, failed), { cause: failure });
    }
  }

  /** The whole envelope, for replies that carry something beside `data`. */
  async function reply<Reply extends AgentReply>(
    method: string,
    path: string,
    options?: Options,
  ): Promise<Reply> {
    return open<Reply>(await raw(method, path, options), isGood, optionsOf(options));
  }

  const without =
    (method: string) =>
    async <Data>(path: string, options?: Options) =>
      (await reply(method, path, options)).data as Data;
  const withBody =
    (method: string) =>
    async <Data>(path: string, body?: unknown, options?: Options) =>
      (await reply(method, path, { ...optionsOf(options), body })).data as Data;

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
 * The agent of one node. `agent(5).get<Container[]>('/containers', '读取容器列表失败')` returns the reply's data;
 * anything but a success throws an error whose message is for the operator.
 */
export const agent = (
  nodeId: number | string,
  isGood: (status: number) => boolean = isSuccess,
): AgentClient => client((options) => api.transportHttp(Number(nodeId), options), isGood);

/** For replies whose envelope alone decides on success. */
export const anyStatus = () => true;

/** The L2 master, read the same way. Its replies count only with status 200, by default. */
export const l2 = (isGood: (status: number) => boolean = (status) => status === 200): AgentClient =>
  client((options) => api.l2Http(options), isGood);
