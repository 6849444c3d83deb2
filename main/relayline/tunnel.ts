import { createServer, type Socket } from 'node:net';
import type { RelaylineMapping } from '@bridge/relayline';
import { getClientCert } from '../certificate/authority';
import { logger } from '../core/logger';
import { reasonOf } from '../core/reason';
import { resolveNodeAddress } from '../transport/address';
import { configureAgentTunnel, requestTunnel, type TextReply } from './agent-tunnel';
import { cutOff, LOOPBACK, routeOf, TITLE, type Listener } from './forward';

export const TUNNEL_IDLE_TIMEOUT = 360_000;

/** A TCP server that gives every connection a tunnel of its own through the node's agent. */
export function createTunnel(mapping: RelaylineMapping): Listener {
  const sockets = new Set<Socket>();
  // Paused, what a client sends early waits for the tunnel. Half open, one that has ended its side still gets its answer.
  const server = createServer({ pauseOnConnect: true, allowHalfOpen: true, noDelay: true }, (local) => {
    sockets.add(local);
    local.on('close', () => sockets.delete(local));
    local.on('error', () => {});
    void handleTunnelConnection(mapping, local);
  });
  return { server, disconnect: () => sockets.forEach((local) => local.destroy()) };
}

async function handleTunnelConnection(mapping: RelaylineMapping, local: Socket, retried = false) {
  const abandoned = new AbortController();
  const abandon = () => abandoned.abort();
  local.once('close', abandon);
  let address: string | undefined;
  try {
    address = resolveNodeAddress(mapping.nodeId);
    const outcome = await requestTunnel({ address, identity: await getClientCert() }, abandoned.signal);
    if ('upstream' in outcome) return join(mapping, local, outcome.upstream);

    const recovered = !retried && (await restoreTunnelPort(mapping, outcome));
    if (local.destroyed) return;
    if (recovered) await handleTunnelConnection(mapping, local, true);
    else passRefusal(mapping, local, outcome);
  } catch (error) {
    if (local.destroyed) return;
    local.destroy();
    if (address) logger.error(TITLE, `透明转发连接失败 ${routeOf(mapping)}: ${reasonOf(error)}`);
    else logger.error(TITLE, `透明转发失败 ${LOOPBACK}:${mapping.localPort}: 节点不存在或无地址`);
  } finally {
    local.off('close', abandon);
  }
}

/** An agent that was restarted has forgotten the port. Returns whether that was the refusal's cause and is mended. */
async function restoreTunnelPort({ nodeId, remotePort }: RelaylineMapping, { status, body }: TextReply) {
  if (status !== 503 || !body.includes('未配置')) return false;
  return configureAgentTunnel(nodeId, remotePort).then(
    () => true,
    () => false,
  );
}

function passRefusal(mapping: RelaylineMapping, local: Socket, { status, body }: TextReply): void {
  logger.error(TITLE, `透明转发升级被拒 ${routeOf(mapping)}: HTTP ${status} ${body}`);
  const answer = [
    `HTTP/1.1 ${status} Tunnel Rejected`,
    'Content-Type: application/json; charset=utf-8',
    'Connection: close',
    `Content-Length: ${Buffer.byteLength(body)}`,
    '',
    body,
  ];
  local.end(answer.join('\r\n'));
  // A connection that is not read never notices that its client has closed.
  local.resume().setTimeout(TUNNEL_IDLE_TIMEOUT, () => local.destroy());
}

function join({ localPort }: RelaylineMapping, local: Socket, upstream: Socket): void {
  if (local.destroyed) return void upstream.destroy();

  function killPair(reason?: string): void {
    upstream.destroy();
    cutOff(local);
    if (reason) logger.warning(TITLE, `透明转发断开 ${LOOPBACK}:${localPort}: ${reason}`);
  }

  function carry(from: Socket, to: Socket, failed: string): void {
    from.setTimeout(TUNNEL_IDLE_TIMEOUT, () => killPair('空闲超时'));
    from.on('error', (error) => killPair(`${failed} ${reasonOf(error)}`));
    // After a clean end the other side may still have bytes to write, and then closes by itself.
    from.on('close', () => (from.readableEnded && from.writableFinished) || killPair());
    from.pipe(to);
  }

  carry(upstream, local, '上游错误');
  carry(local, upstream, '本地错误');
}
