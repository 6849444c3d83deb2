import type { IncomingMessage, RequestOptions } from 'node:http';
import { outsideReason } from '../core/reason';
import { requestOutside } from '../transport/outside';

export const CLOUD_TIMEOUT_MS = 30_000;

/** A service's own refusal, which the operator reads in the service's words. */
export class CloudRefusal extends Error {
  constructor(
    message: string,
    /** The service's own name for the reason. */
    readonly code?: unknown,
  ) {
    super(message);
  }
}

/** For a reply that is neither a result nor a refusal, such as a gateway's error page. */
export const unreadableReply = (cause?: unknown) => new Error('应答无法识别', { cause });

/** For a service without a client of its own; resolves with the head of the reply, whatever its status. */
export const sendRequest = (url: URL, options: RequestOptions, body?: string) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    requestOutside(url, options).on('response', resolve).on('error', reject).end(body);
  });

/** Runs one request to a cloud service with a time limit, and gives every failure but a refusal a Chinese message. */
export async function callCloud<Reply>(
  service: string,
  send: (signal: AbortSignal) => Promise<Reply>,
): Promise<Reply> {
  const limit = new AbortController();
  const timer = setTimeout(() => limit.abort(), CLOUD_TIMEOUT_MS);
  try {
    return await send(limit.signal);
  } catch (error) {
    if (error instanceof CloudRefusal) throw error;
    const outcome = limit.signal.aborted ? '超时' : `失败: ${outsideReason(error)}`;
    throw new Error(`请求${service}${outcome}`, { cause: error });
  } finally {
    clearTimeout(timer);
  }
}
