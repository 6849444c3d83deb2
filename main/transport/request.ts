import type { Readable } from 'node:stream';
import type { HttpForwardOptions, HttpHeaders } from '@bridge/transport';
import { reasonOf } from '../core/reason';
import { nodePeer } from './address';
import { exchange } from './exchange';
import { forward, ownHeaders, requestPath, type HttpForwardResult } from './forward';

export type { HttpForwardResult };

const HTTP_TIMEOUT_MAX = 180_000;

/** A request to a node's agent with its whole reply, whatever its status. */
export async function forwardRequest(
  nodeId: number,
  options: HttpForwardOptions = {},
): Promise<HttpForwardResult> {
  return forward(await nodePeer(nodeId), options, {
    longest: HTTP_TIMEOUT_MAX,
    failed: `请求节点 ${nodeId} 失败: `,
    timedOut: `请求节点 ${nodeId} 超时`,
  });
}

export interface StreamRequestOptions extends Pick<HttpForwardOptions, 'method' | 'path' | 'headers'> {
  signal?: AbortSignal;
}

export interface StreamResult {
  status: number;
  headers: HttpHeaders;
  /** Fails when the connection is cut; an abort ends it with the signal's reason. */
  stream: Readable;
}

/** A request to a node's agent whose reply, of whatever status and size, the caller reads as it comes. */
export async function streamRequest(
  nodeId: number,
  { method = 'GET', path, headers, signal }: StreamRequestOptions = {},
): Promise<StreamResult> {
  const peer = await nodePeer(nodeId);
  try {
    const stream = await exchange(peer, {
      method,
      path: requestPath(path),
      headers: ownHeaders(headers),
      signal,
    });
    return { status: stream.statusCode!, headers: stream.headers, stream };
  } catch (error) {
    if (signal?.aborted) throw signal.reason;
    throw new Error(`请求节点 ${nodeId} 失败: ${reasonOf(error)}`, { cause: error });
  }
}
