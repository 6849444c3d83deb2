import {
  request as httpRequest,
  type ClientRequest,
  type IncomingMessage,
  type OutgoingHttpHeaders,
  type RequestOptions,
} from 'node:http';
import { request as httpsRequest } from 'node:https';
import { app } from 'electron';
import { outsideReason } from '../core/reason';
import { failOnUpgrade } from '../core/upgrade';
import { PROBE_AFTER_MS } from './exchange';
import type { StreamResult } from './request';

const MAX_REDIRECTS = 5;

/** Opens a request to a server that the console's own authority does not vouch for. The caller ends it. */
export function requestOutside(url: URL, options: RequestOptions): ClientRequest {
  const request = url.protocol === 'https:' ? httpsRequest(url, options) : httpRequest(url, options);
  // Many servers refuse a client that does not name itself.
  if (!request.hasHeader('User-Agent')) request.setHeader('User-Agent', `Kivoran/${app.getVersion()}`);
  return failOnUpgrade(request);
}

/** Opens a request that may take as long as it needs, on a connection that ends with it or with a dead link. */
export function openLongRequest(url: URL, options: RequestOptions): ClientRequest {
  const request = requestOutside(url, { ...options, agent: false });
  request.setSocketKeepAlive(true, PROBE_AFTER_MS);
  return request;
}

/** The head of a request's reply, whatever its status. */
export const replyTo = (request: ClientRequest, signal?: AbortSignal) =>
  new Promise<IncomingMessage>((resolve, reject) => {
    request.on('response', resolve);
    request.on('error', (error) =>
      reject(signal?.aborted ? error : new Error(`连接失败: ${outsideReason(error)}`, { cause: error })),
    );
  });

/** An address in a header. Many servers write it as plain text, and Node makes a character of each of its bytes. */
export const linkedUrl = (address: string, from: URL) =>
  new URL(
    address.replace(/[\u0080-\u00ff]/g, (byte) => `%${byte.charCodeAt(0).toString(16).toUpperCase()}`),
    from,
  );

/** A GET without a client certificate; follows redirects, with the headers only within the first origin. */
export async function plainStreamRequest(
  url: string | URL,
  { signal, headers }: { signal?: AbortSignal; headers?: OutgoingHttpHeaders } = {},
  redirectsLeft = MAX_REDIRECTS,
): Promise<StreamResult> {
  const address = new URL(url);
  const reply = await replyTo(openLongRequest(address, { signal, headers }).end(), signal);
  const status = reply.statusCode!;
  const { location } = reply.headers;
  if (status < 300 || status > 399 || !location || !redirectsLeft)
    return { status, headers: reply.headers, stream: reply };
  reply.destroy();
  const next = linkedUrl(location, address);
  return plainStreamRequest(
    next,
    { signal, ...(next.origin === address.origin && { headers }) },
    redirectsLeft - 1,
  );
}
