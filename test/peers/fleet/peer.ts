/*
 * Runs an HTTPS server whose routes come from the families of the chosen kind. A request is
 * recorded, held or spoilt by the fault set for its path, then proxied or given to a route whose
 * result is sent as JSON. An upgrade goes either to the tunnel or to a WebSocket route. The stores
 * are made first and shared by all families, and the returned object exposes them so that a test
 * can set up state and inspect it. Call stop at the end, which also removes the temporary root.
 */
import { once } from 'node:events';
import { mkdtempSync, rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import type { AddressInfo } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { WebSocketServer } from 'ws';
import { keepContainers } from './container-engine';
import { keepDatabaseServers } from './database-servers';
import { FAMILIES } from './families';
import { cutInTheMiddle, inDueTime, keepFaults } from './faults';
import { keepRelayline } from './relayline';
import { keepRoutes, Refusal, type Answer, type Talk } from './routes';
import { keepSites } from './site-store';
import { keepTasks } from './tasks';
import { keepVirtHost } from './virt/host';

/** As "node:getCert" and "l2:getCert" return it. */
export type PeerCertificate = { caCert: string } & (
  { nodeCert: string; nodeKey: string } | { serverCert: string; serverKey: string }
);

export interface PeerOptions {
  /**
   * An IPv6 host such as ::1 is given without brackets; the returned address adds them.
   */
  host?: string;
  /** A free one by default. */
  port?: number;
}

export type FleetPeer = Awaited<ReturnType<typeof startPeer>>;

const isJson = (request: IncomingMessage) => request.headers['content-type']?.includes('application/json');

function send(response: ServerResponse, status: number, type: string, body: string): void {
  // The length is counted in bytes. Chinese text takes more bytes than characters, and a count of
  // characters would cut the body short.
  response.writeHead(status, { 'content-type': type, 'content-length': Buffer.byteLength(body) });
  response.end(body);
}
const sendJson = (response: ServerResponse, status: number, value: unknown) =>
  send(response, status, 'application/json; charset=utf-8', JSON.stringify(value));

/** Starts a stand-in node agent or L2 master on loopback that talks to nobody but the console. */
export async function startPeer(
  kind: keyof typeof FAMILIES,
  certificate: PeerCertificate,
  { host = '127.0.0.1', port = 0 }: PeerOptions = {},
) {
  const [cert, key] =
    'nodeCert' in certificate
      ? [certificate.nodeCert, certificate.nodeKey]
      : [certificate.serverCert, certificate.serverKey];
  // A client without a certificate from this CA fails in the handshake, so it reaches no handler
  // and leaves no entry in calls.
  const server = createServer({
    cert,
    key,
    ca: certificate.caCert,
    requestCert: true,
    rejectUnauthorized: true,
  });
  // Without a server of its own it sees no upgrade by itself; the handler below decides which
  // sockets it gets.
  const sockets = new WebSocketServer({ noServer: true });
  const answers = keepRoutes<Answer>();
  const talks = keepRoutes<Talk>();
  const faults = keepFaults();
  const tasks = keepTasks();
  const containers = keepContainers();
  const databaseServers = keepDatabaseServers(containers);
  const virt = keepVirtHost();
  const sites = keepSites(kind);
  const relayline = keepRelayline();
  const root = mkdtempSync(join(tmpdir(), `kivoran-${kind}-`));
  /** The console's requests, oldest first. */
  const calls: { method: string; path: string; headers: IncomingMessage['headers']; body: unknown }[] = [];
  // Every family receives the same stores, so what one changes shows in the answers of another.
  for (const family of FAMILIES[kind])
    family({
      answer: answers.add,
      talk: talks.add,
      tasks,
      containers,
      databaseServers,
      sites,
      virt,
      relayline,
      root,
    });

  async function respond(request: IncomingMessage, response: ServerResponse): Promise<void> {
    const { method = '', url = '', headers } = request;
    const { pathname, searchParams: query } = new URL(url, 'https://peer');
    const fault = faults.of(pathname);
    const isProxied = relayline.isProxied(url) && !fault.missing;
    // A proxied body must stay unread, because the proxy pipes the request stream on. An empty
    // JSON body becomes null, and a body of another type is left to the route as undefined.
    const body = isJson(request) && !isProxied ? JSON.parse((await text(request)) || 'null') : undefined;
    // Recorded before the fault applies, so refused and cut requests count too. The body has been
    // read in full by then.
    calls.push({ method, path: url, headers, body });

    await inDueTime(fault, async () => {
      if (fault.refuse !== undefined) throw new Refusal(fault.refuse, fault.status);
      if (fault.cut) cutInTheMiddle(response);
      if (isProxied) return relayline.proxy(request, response);
      // The query is not part of the lookup. A path marked as missing is treated like one that was
      // never added.
      const route = fault.missing ? undefined : answers.find(`${method} ${pathname}`);
      if (!route) return send(response, 404, 'text/plain; charset=utf-8', '404 page not found\n');
      const answer = await route.does({ params: route.params, query, body, request, response });
      // A route that writes its own response must have sent the headers before it returns, or its
      // result is sent as JSON.
      if (!response.headersSent) sendJson(response, 200, answer);
    });
  }

  server.on('request', (request, response) => {
    respond(request, response).catch((error: Error) => {
      // Once the headers are out the status can't change, so breaking the connection is the only
      // way left to show the failure.
      if (response.headersSent) return void response.destroy();
      const status = error instanceof Refusal ? error.status : 500;
      sendJson(response, status, { success: false, message: error.message, error: error.message });
    });
  });

  // There is no response object for an upgrade, so refusals are written to the socket as raw HTTP.
  server.on('upgrade', async (request, socket, head) => {
    const { pathname, searchParams: query } = new URL(request.url ?? '', 'https://peer');
    const fault = faults.of(pathname);
    // A console that gives up while the reply is held resets the connection.
    socket.on('error', () => {});
    await inDueTime(fault, async () => {
      // The tunnel gets the fault itself, because it refuses with a JSON body and cuts at a point
      // of its own.
      if (pathname === '/relayline/tunnel' && !fault.missing) return relayline.tunnel(socket, fault);
      const route = talks.find(pathname);
      const refuse = (status: string) => void socket.end(`HTTP/1.1 ${status}\r\nconnection: close\r\n\r\n`);
      if (!route || fault.missing) return refuse('404 Not Found');
      if (fault.refuse !== undefined) return refuse('403 Forbidden');
      sockets.handleUpgrade(request, socket, head, (webSocket) => {
        route.does(webSocket, { params: route.params, query, request });
        // The route has already started when the raw socket is destroyed, so the console sees an
        // open WebSocket vanish without a close frame.
        if (fault.cut) socket.destroy();
      });
    });
  });

  // closeAllConnections doesn't reach sockets that were upgraded, so WebSockets and tunnels have
  // to be ended separately.
  function disconnect(): void {
    sockets.clients.forEach((client) => client.terminate());
    relayline.disconnect();
    server.closeAllConnections();
  }

  // With port 0 the system picks the port, which is known only after "listening". If the port
  // can't be taken, the wait rejects and so does startPeer.
  await once(server.listen(port, host), 'listening');
  const taken = (server.address() as AddressInfo).port;
  return {
    kind,
    port: taken,
    /** As the console keeps it. */
    address: `${host.includes(':') ? `[${host}]` : host}:${taken}`,
    calls,
    faults,
    tasks,
    containers,
    databaseServers,
    virt,
    sites,
    relayline,
    root,
    /** Adds a route that only one test needs, or answers one that is there in another way. */
    answer: answers.add,
    talk: talks.add,
    /** How many WebSockets are open. */
    openSockets: () => sockets.clients.size,
    /** Cuts every connection, as a lost network does. */
    disconnect,
    // The connections are cut before the wait, since close calls back only when none is left. The
    // root goes last, when no request can still arrive for it.
    async stop(): Promise<void> {
      tasks.stop();
      disconnect();
      await new Promise((resolve) => server.close(resolve));
      rmSync(root, { recursive: true, force: true });
    },
  };
}
