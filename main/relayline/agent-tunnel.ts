import type { IncomingMessage } from 'node:http';
import { request as openRequest } from 'node:https';
import type { Socket } from 'node:net';
import { membersOf } from '../core/checks';
import { limitHandshake } from '../core/handshake';
import { parseJson } from '../core/json';
import { nodePeer } from '../transport/address';
import { exchange, hostAndPort, PROBE_AFTER_MS, readWhole, tlsOf, type Peer } from '../transport/exchange';
import { whyAgentFailed } from './forward';

export const TUNNEL_CONNECT_TIMEOUT = 15_000;

/** A reply of the agent with its whole body. */
export interface TextReply {
  status: number;
  body: string;
}

const readText = async (reply: IncomingMessage): Promise<TextReply> => ({
  status: reply.statusCode!,
  body: (await readWhole(reply)).toString(),
});

async function putTunnelPort(peer: Peer, port: number): Promise<TextReply> {
  const body = JSON.stringify({ port });
  const request = {
    method: 'PUT',
    path: '/relayline/api/tunnel',
    headers: { 'content-type': 'application/json', 'content-length': body.length },
    body,
    idleLimit: TUNNEL_CONNECT_TIMEOUT,
  };
  try {
    return await readText(await exchange(peer, request, false));
  } catch (error) {
    throw new Error(`无法连接被控节点: ${whyAgentFailed(error)}`, { cause: error });
  }
}

/** Tells the agent to which port its tunnels lead. It refuses one that its whitelist does not allow. */
export async function configureAgentTunnel(nodeId: number, remotePort: number): Promise<void> {
  const { status, body } = await putTunnelPort(await nodePeer(nodeId), remotePort);
  if (status === 404) throw new Error('被控版本过低，不支持透明转发，请先升级被控端');
  const { success, message } = membersOf(parseJson(body));
  if (success !== true) throw new Error(message ? String(message) : `配置透明端口失败（HTTP ${status}）`);
}

/** A connection of its own to the agent that carries raw bytes from then on, or the agent's refusal. */
export function requestTunnel(peer: Peer, signal: AbortSignal): Promise<{ upstream: Socket } | TextReply> {
  return new Promise((resolve, reject) => {
    const request = openRequest({
      ...hostAndPort(peer.address),
      ...tlsOf(peer.identity),
      agent: false,
      path: '/relayline/tunnel',
      headers: { Host: peer.address, Connection: 'Upgrade', Upgrade: 'x-relayline-tunnel' },
      timeout: TUNNEL_CONNECT_TIMEOUT,
      signal,
    });
    const giveUp = () => void request.destroy(new Error('隧道握手超时'));
    request.on('timeout', giveUp);
    request.on('socket', (socket) => limitHandshake(socket, TUNNEL_CONNECT_TIMEOUT, giveUp));
    request.on('error', reject);
    request.on('response', (reply) => resolve(readText(reply)));
    request.on('upgrade', (_reply, upstream, head) => {
      upstream.allowHalfOpen = true;
      upstream.setNoDelay(true).setKeepAlive(true, PROBE_AFTER_MS).unshift(head);
      // An error that comes before the caller listens must not end the program.
      upstream.on('error', () => {});
      resolve({ upstream });
    });
    request.end();
  });
}
