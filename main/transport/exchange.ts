import { X509Certificate } from 'node:crypto';
import type { IncomingMessage, OutgoingHttpHeaders } from 'node:http';
import { Agent, request as openRequest, type AgentOptions } from 'node:https';
import { isIPv6 } from 'node:net';
import { pipeline, Readable } from 'node:stream';
import tls, { type PeerCertificate } from 'node:tls';
import type { ClientCertBundle } from '../certificate/authority';
import { limitHandshake } from '../core/handshake';
import { failOnUpgrade } from '../core/upgrade';

/** Who is asked, and as whom. */
export interface Peer {
  /** host:port; an IPv6 host stands in square brackets. */
  address: string;
  identity: ClientCertBundle;
}

export interface Outgoing {
  method: string;
  /** As it stands on the request line. */
  path: string;
  headers?: OutgoingHttpHeaders;
  body?: string | Uint8Array | Readable;
  /** Milliseconds that the connection may stay idle; none without it. */
  idleLimit?: number;
  signal?: AbortSignal;
}

export class IdleTooLong extends Error {}

/** After so long a silence the system asks whether the other end is still there, and ends the connection if it is not. */
export const PROBE_AFTER_MS = 15_000;

const pools = new Set<Agent>();

/**
 * Keeps connections for further requests. Since 2026 Node keeps none whose certificate was checked by a function that
 * only the request has, so the agent has it, too.
 */
export function openPool(options: AgentOptions): Agent {
  const pool = new Agent({ keepAlive: true, checkServerIdentity, ...options });
  pools.add(pool);
  return pool;
}

/** Ends its running requests, too. */
export function closePool(pool: Agent): void {
  pools.delete(pool);
  pool.destroy();
}

/** One that died while the computer slept would cost the next request its whole time limit. */
export function closeIdleConnections(): void {
  for (const { freeSockets } of pools)
    for (const socket of Object.values(freeSockets).flat()) socket!.destroy();
}

/** Keeps connections apart by address and identity: who renews a certificate gets new ones. */
const connections = openPool({ timeout: 30_000 });
// The end of a certificate is its signature. The usual name holds all PEM texts and takes a quarter of a request's time.
connections.getName = ({ host, port, cert } = {}) => `${host}:${port}:${String(cert).slice(-90)}`;

export const tlsOf = ({ key, cert, caCert }: ClientCertBundle) => ({
  key,
  cert,
  ca: caCert,
  rejectUnauthorized: true,
  checkServerIdentity,
});

/** Some versions of Node take an IPv6 address for a name, and find it in no certificate. */
function checkServerIdentity(host: string, cert: PeerCertificate): Error | undefined {
  if (isIPv6(host) && new X509Certificate(cert.raw).checkIP(host)) return undefined;
  return tls.checkServerIdentity(host, cert);
}

export function hostAndPort(address: string) {
  const { hostname, port } = new URL(`https://${address}`);
  return { host: hostname.replace(/^\[|\]$/g, ''), port: port || 443 };
}

const wasClosed = (error: NodeJS.ErrnoException) => error.code === 'ECONNRESET' || error.code === 'EPIPE';

/** One request with mutual TLS. Returns the reply as soon as its head is there, whatever its status. */
export function exchange(
  peer: Peer,
  { method, path, headers, body, idleLimit = 0, signal }: Outgoing,
  agent: Agent | false = connections,
): Promise<IncomingMessage> {
  return new Promise((resolve, reject) => {
    signal?.throwIfAborted();
    let reply: IncomingMessage | undefined;
    const request = openRequest({
      ...hostAndPort(peer.address),
      ...tlsOf(peer.identity),
      agent,
      method,
      path,
      headers: { ...headers, host: peer.address },
      timeout: idleLimit,
    });
    failOnUpgrade(request).setSocketKeepAlive(true, PROBE_AFTER_MS);
    const stop = (reason: Error) => (reply ?? request).destroy(reason);
    const abort = () => stop(signal!.reason as Error);
    signal?.addEventListener('abort', abort);
    request.on('close', () => signal?.removeEventListener('abort', abort));
    const giveUp = () => stop(new IdleTooLong());
    request.on('timeout', giveUp);
    request.on('socket', (socket) => {
      // A connection used before may still have the limit after which its server wanted it gone.
      socket.setTimeout(idleLimit);
      if (idleLimit && !request.reusedSocket) limitHandshake(socket, idleLimit, giveUp);
    });
    request.on('response', (head) => {
      reply = head;
      // A server that replies before it has read everything wants no more.
      head.on('end', () => request.writableFinished || request.destroy());
      resolve(head);
    });
    request.on('error', (error) => {
      const closedWhileIdle = request.reusedSocket && wasClosed(error);
      const canRepeat = method === 'GET' && !(body instanceof Readable);
      if (!reply && canRepeat && closedWhileIdle)
        resolve(exchange(peer, { method, path, headers, body, idleLimit, signal }, false));
      else reject(error);
    });
    if (body === undefined || typeof body === 'string' || body instanceof Uint8Array) request.end(body);
    else {
      // The pipeline alone would not say why the body ended.
      body.on('error', (error) => reply || request.destroy(error));
      pipeline(body, request, () => {});
    }
  });
}

/** What a service answers to a single question is far smaller. */
const LONGEST_REPLY = 16 * 2 ** 20;

/** The whole body. One that is too large fails here, before it fills the memory, and ends the connection. */
export function readWhole(reply: Readable, most = LONGEST_REPLY): Promise<Buffer> {
  return new Promise((resolve, reject) => {
    const pieces: Buffer[] = [];
    let length = 0;
    const grow = (bytes: number) => {
      length += bytes;
      if (length > most) reply.destroy(new Error(`应答过大，超过 ${Math.floor(most / 2 ** 20)} MB`));
    };
    reply.on('data', (piece: Buffer) => {
      grow(piece.length);
      pieces.push(piece);
    });
    reply.on('end', () => resolve(Buffer.concat(pieces)));
    reply.on('error', reject);
  });
}
