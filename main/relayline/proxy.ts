import { createServer, type IncomingMessage, type ServerResponse } from 'node:http';
import type { Agent } from 'node:https';
import { PassThrough } from 'node:stream';
import { finished } from 'node:stream/promises';
import type { RelaylineMapping } from '@bridge/relayline';
import { getClientCert, type ClientCertBundle } from '../certificate/authority';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { resolveNodeAddress } from '../transport/address';
import { closePool, exchange, IdleTooLong, openPool, type Peer } from '../transport/exchange';
import { isFromForeignPage } from './foreign-page';
import { cutOff, LOOPBACK, routeOf, TITLE, whyAgentFailed, type Listener } from './forward';
import { staysInForward } from './target';

export const PROXY_TIMEOUT = 120_000;
export const MAX_SOCKETS_PER_HOST = 16;
/** With less than one read of a socket, an upload would pause and resume at every piece. */
const UPLOAD_BUFFER = 256 * 1024;

const FOREIGN_PAGE =
  '已拒绝来自其他网站的请求：代理转发只接受本机以 127.0.0.1 或 localhost 发起的访问。需要使用其他域名或供其他网站调用时，请改用“透明转发”。';

interface ProxyEntry extends RelaylineMapping {
  /** The pool of connections to the node; none until the first request. */
  agent?: Agent;
  /** The client certificate with which the pool was built. */
  certFingerprint?: string;
  /** A page may try thousands of times, and the log needs to hear of it once. */
  hasRefusedPage?: boolean;
}

/** An HTTP server that re-sends every request to the node's agent. */
export function createProxy(mapping: RelaylineMapping): Listener {
  const entry: ProxyEntry = { ...mapping };
  // By default an upload would be cut after five minutes.
  const server = createServer({ requestTimeout: 0 }, (request, response) => {
    void handleRequest(entry, request, response);
  });
  return {
    server,
    disconnect() {
      server.closeAllConnections();
      if (entry.agent) closePool(entry.agent);
    },
  };
}

function ensureAgent(entry: ProxyEntry, { cert }: ClientCertBundle): Agent {
  if (entry.agent && entry.certFingerprint === cert) return entry.agent;
  if (entry.agent) closePool(entry.agent);
  entry.agent = openPool({ maxSockets: MAX_SOCKETS_PER_HOST, timeout: PROXY_TIMEOUT });
  entry.certFingerprint = cert;
  return entry.agent;
}

const isTimeout = (error: unknown) => error instanceof IdleTooLong || /超时|timeout/i.test(messageOf(error));

async function handleRequest(entry: ProxyEntry, request: IncomingMessage, response: ServerResponse) {
  const { method, url = '', socket } = request;
  const answer = (status: number, text: string) =>
    void response.writeHead(status, { 'Content-Type': 'text/plain; charset=utf-8' }).end(text);
  function fail(status: number, text: string, reason = text): void {
    answer(status, text);
    logger.error(TITLE, `转发失败 ${LOOPBACK}:${entry.localPort} ${method} ${url}: ${reason}`);
  }

  if (isFromForeignPage(request.headers)) {
    if (entry.hasRefusedPage) return answer(403, FOREIGN_PAGE);
    entry.hasRefusedPage = true;
    return fail(403, FOREIGN_PAGE, `来源 ${request.headers.origin ?? request.headers.host}`);
  }
  if (!staysInForward(url)) return fail(400, '请求路径无效');
  let address: string | undefined;
  let peer: Peer;
  try {
    address = resolveNodeAddress(entry.nodeId);
    peer = { address, identity: await getClientCert() };
  } catch (error) {
    return fail(502, address ? messageOf(error) : '节点不存在或无地址', messageOf(error));
  }
  if (socket.destroyed) return;

  try {
    await relay(entry, peer, request, response);
  } catch (error) {
    // The client has gone, or the forward was stopped.
    if (socket.destroyed) return;
    const reason = whyAgentFailed(error);
    if (response.headersSent) {
      cutOff(socket);
      logger.error(TITLE, `转发中断(响应已开始) ${routeOf(entry)} ${method} ${url}: ${reason}`);
    } else if (isTimeout(error)) fail(504, '网关超时：被控节点响应超时', reason);
    else fail(502, '网关错误：无法连接被控节点', reason);
  }
}

/**
 * Unchanged, but for what concerns the agent's own connection. An HTTP/1.0 client would take the framing of chunks for
 * content.
 */
function replyHeaders(request: IncomingMessage, { rawHeaders }: IncomingMessage): string[] {
  const ownToAgent = [
    'connection',
    'keep-alive',
    ...(request.httpVersion === '1.0' ? ['transfer-encoding'] : []),
  ];
  const isPassed = (_text: string, index: number) =>
    !ownToAgent.includes(rawHeaders[index & ~1]!.toLowerCase());
  return rawHeaders.filter(isPassed);
}

/** Streams a request to the agent and its reply back; resolves when the whole reply has been passed on. */
async function relay(entry: ProxyEntry, peer: Peer, request: IncomingMessage, response: ServerResponse) {
  const headers = { ...request.headers };
  delete headers.connection;
  const hasBody = 'transfer-encoding' in headers || Number(headers['content-length']) > 0;
  // An abandoned download would keep one of the pool's few connections.
  const abandoned = new AbortController();
  const abandon = () => abandoned.abort();
  request.socket.once('close', abandon);
  let reply: IncomingMessage | undefined;
  try {
    reply = await exchange(
      peer,
      {
        method: request.method!,
        path: `/relayline/${entry.remotePort}${request.url}`,
        headers,
        // A failed exchange destroys its body, and the local request must live to get the answer.
        body: hasBody ? request.pipe(new PassThrough({ highWaterMark: UPLOAD_BUFFER })) : undefined,
        idleLimit: PROXY_TIMEOUT,
        signal: abandoned.signal,
      },
      ensureAgent(entry, peer.identity),
    );
    response.writeHead(reply.statusCode!, replyHeaders(request, reply));
    // The first event of a stream may be long in coming. `flushHeaders` would encode the bytes of a Chinese name again.
    if (!reply.readableLength) response.write('', 'latin1');
    reply.pipe(response);
    await finished(reply, { signal: abandoned.signal });
  } catch (error) {
    reply?.destroy();
    throw error;
  } finally {
    request.socket.off('close', abandon);
    // A client may not read an early answer before it has sent everything.
    request.unpipe().resume();
  }
}
