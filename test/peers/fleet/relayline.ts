/*
 * Opens ports of this machine to the console, but only those with an enabled whitelist entry. The
 * proxy takes the port from each request's path, while the tunnel uses one port chosen beforehand
 * and passes raw bytes both ways. The routes edit the same whitelist array that both consult, so a
 * change holds from the next request or tunnel on; tunnels already open stay open.
 */
import { request as httpRequest, type IncomingMessage, type ServerResponse } from 'node:http';
import { request as httpsRequest } from 'node:https';
import { connect } from 'node:net';
import { pipeline, type Duplex } from 'node:stream';
import type { Fault } from './faults';
import { good, Refusal, type Family } from './routes';

const LOOPBACK = '127.0.0.1';
/**
 * Splits "/relayline/8080/a?b=1" into port 8080 and path "/a?b=1". The digits keep the paths under
 * /relayline/api out, and the slash after the port is required.
 */
const PROXIED = /^\/relayline\/(\d+)(\/.*)$/;

interface WhitelistEntry {
  id: number;
  local_port: number;
  /**
   * Sent as the Host header; when empty, the loopback address and port are sent instead. The
   * connection goes to loopback in either case.
   */
  origin_host: string;
  origin_https: boolean;
  name: string;
  enabled: boolean;
}

const failure = (message: string) => JSON.stringify({ success: false, message });
const notAllowed = (port: number) => `端口 ${port} 不在白名单中或未启用`;

/** A node's whitelist, and the proxy and the tunnel that really lead to those ports of this machine. */
export function keepRelayline() {
  const whitelist: WhitelistEntry[] = [];
  const tunnels = new Set<Duplex>();
  let lastId = 0;
  let tunnelPort: number | undefined;

  // A disabled entry counts as none.
  const entryOf = (port: number) => whitelist.find((entry) => entry.enabled && entry.local_port === port);

  function allowed(port: number): WhitelistEntry {
    const entry = entryOf(port);
    if (!entry) throw new Refusal(notAllowed(port), 403);
    return entry;
  }

  // Call it only for a target that isProxied accepts, as the match is not checked again. A port
  // that isn't allowed throws before anything is sent, so the caller can still answer 403.
  function proxy(request: IncomingMessage, response: ServerResponse): void {
    const [, port, path] = PROXIED.exec(request.url!)!;
    const { origin_host, origin_https } = allowed(Number(port));
    const outgoing = (origin_https ? httpsRequest : httpRequest)({
      host: LOOPBACK,
      port,
      method: request.method,
      path,
      headers: { ...request.headers, host: origin_host || `${LOOPBACK}:${port}` },
      rejectUnauthorized: false,
    });
    outgoing.on('response', (reply) => {
      // The raw list keeps repeated headers, such as several Set-Cookie lines, apart and in order.
      response.writeHead(reply.statusCode!, reply.rawHeaders);
      // The empty write pushes the headers out when no body has arrived yet. Otherwise the console
      // would wait for the first chunk of a slow stream to see the status.
      if (!reply.readableLength) response.write('', 'latin1');
      pipeline(reply, response, () => {});
    });
    // After the headers a 502 can't be sent any more; the pipeline then ends the response.
    outgoing.on('error', ({ message }) => {
      if (response.headersSent) return;
      response.writeHead(502, { 'content-type': 'application/json' }).end(failure(`回源失败: ${message}`));
    });
    // When the console gives up, the request to the local port is ended too.
    response.on('close', () => outgoing.destroy());
    request.pipe(outgoing);
  }

  function tunnel(socket: Duplex, { refuse, status = 403, cut }: Fault): void {
    function reject(code: number, message: string): void {
      const body = failure(message);
      // Resuming discards what the console still sends, so that the socket can reach its end and
      // close.
      socket.resume().end(`HTTP/1.1 ${code} No\r\ncontent-length: ${Buffer.byteLength(body)}\r\n\r\n${body}`);
    }
    if (refuse !== undefined) return reject(status, refuse);
    if (!tunnelPort) return reject(503, '透明转发端口未配置');
    // Checked again here, because the entry may have been disabled or deleted after the port was
    // chosen.
    if (!entryOf(tunnelPort)) return reject(403, notAllowed(tunnelPort));
    if (cut) return void socket.destroy();

    // Half-open on both sides, so that one end can finish sending and still receive the rest of
    // the reply.
    const service = connect({ host: LOOPBACK, port: tunnelPort, allowHalfOpen: true, noDelay: true });
    const unreachable = ({ message }: Error) => reject(502, `连接本地端口失败: ${message}`);
    service.once('error', unreachable).once('connect', () => {
      // From here on a failure must not write an HTTP error, which would land in the middle of the
      // tunnelled bytes.
      service.off('error', unreachable);
      tunnels.add(socket.on('close', () => tunnels.delete(socket)));
      socket.allowHalfOpen = true;
      socket.write(
        'HTTP/1.1 101 Switching Protocols\r\nconnection: upgrade\r\nupgrade: x-relayline-tunnel\r\n\r\n',
      );
      service.on('error', () => socket.destroy());
      // If the console ended its side properly, the pipe has already passed that end on. Otherwise
      // the connection to the service would stay behind, so it is destroyed.
      socket.on('close', () => socket.readableEnded || service.destroy());
      socket.pipe(service).pipe(socket);
    });
  }

  return {
    whitelist,
    allow(port: number, settings: Partial<WhitelistEntry> = {}): WhitelistEntry {
      const defaults = { origin_host: '', origin_https: false, name: '', enabled: true };
      // The id and port come last because the settings may be a whole request body. The stored
      // object itself is returned, so changes to it take effect.
      whitelist.push({ ...defaults, ...settings, id: ++lastId, local_port: port });
      return whitelist.at(-1)!;
    },
    // Throws for a port that isn't allowed before it assigns, so the former port stays in use.
    setTunnelPort: (port: number) => (tunnelPort = allowed(port).local_port),
    /** As a restart of the agent does. */
    forgetTunnelPort: () => (tunnelPort = undefined),
    isProxied: (target: string) => PROXIED.test(target),
    proxy,
    tunnel,
    openTunnels: () => tunnels.size,
    disconnect: () => tunnels.forEach((socket) => socket.destroy()),
  };
}
export type Relayline = ReturnType<typeof keepRelayline>;

export const relaylineRoutes: Family = ({ answer, relayline }) => {
  const { whitelist } = relayline;
  function known(id?: string): WhitelistEntry {
    const entry = whitelist.find((entry) => String(entry.id) === id);
    if (!entry) throw new Refusal('白名单记录不存在', 404);
    return entry;
  }

  answer('GET /relayline/api/whitelist', () => good(whitelist));
  answer('POST /relayline/api/whitelist', ({ body }) => {
    // Disabled entries count too. A second entry for a port could otherwise contradict the first.
    if (whitelist.some(({ local_port }) => local_port === body.local_port))
      throw new Refusal(`端口 ${body.local_port} 已在白名单中`, 409);
    return good(relayline.allow(body.local_port, body));
  });
  answer('PUT /relayline/api/whitelist/:id', ({ params, body }) =>
    good(Object.assign(known(params.id), body)),
  );
  answer('DELETE /relayline/api/whitelist/:id', ({ params }) => {
    // The lookup throws for an unknown id; with an index of -1, splice would remove the last entry
    // instead.
    whitelist.splice(whitelist.indexOf(known(params.id)), 1);
    return good();
  });
  answer('PUT /relayline/api/tunnel', ({ body }) => good({ port: relayline.setTunnelPort(body.port) }));
};
