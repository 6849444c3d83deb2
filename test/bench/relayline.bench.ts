/*
 * Measures how fast the console forwards HTTP to a node, in tunnel and in proxy mode, against a
 * bare pipe that runs as a child process and leads to the same node. A local service supplies or
 * swallows one gibibyte per request, and the same client code drives both kinds of port, so that
 * the ratio of the two times shows the console's own cost. Memory growth and stalls are read over
 * the big transfers; small round trips, reuse of connections and back pressure follow. The service
 * and the client share this process, which is why a module counter can tell how much has been
 * handed out.
 */
import { fork } from 'node:child_process';
import { once } from 'node:events';
import { readFileSync } from 'node:fs';
import { Agent, createServer, request, type IncomingMessage, type RequestOptions } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { Readable } from 'node:stream';
import { finished } from 'node:stream/promises';
import { setTimeout as wait } from 'node:timers/promises';
import initSql from 'sql.js';
import { vi } from 'vitest';
import type { RelaylineMode } from '@bridge/relayline';
import { issueCertificate } from '../../main/certificate/issue';
import type { App } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { freePort } from '../peers/port';
import { figure, ms, type Figures } from './figure';
import { measure, openTimedApp } from './in-console';
import { median } from './median';

export const name = 'Relayline 转发';

const MEGABYTES = 1024;
const ROUNDS = 3;
const SMALL_REQUESTS = 200;
const MEGABYTE = Buffer.alloc(2 ** 20);
const WAYS = { 下载: { path: '/large' }, 上传: { path: '/', method: 'PUT' } };
const MODES = { 透明转发: 'tunnel', 代理转发: 'proxy' } as const;

/** Megabytes that the sources have handed out. */
let produced = 0;
function* gigabyte() {
  // The counter goes up only when the stream comes back for the next piece, so it lags by the
  // piece in hand. The same buffer is yielded each time, which keeps a gibibyte of traffic from
  // costing a gibibyte of memory.
  for (let count = 0; count < MEGABYTES; count++, produced++) yield MEGABYTE;
}
const large = () => Readable.from(gigabyte(), { objectMode: false });

/**
 * Resolves at the reply's headers with its body unread, so the caller decides whether to drain it.
 * The options come after the defaults: an agent given there replaces the fresh connection per
 * request.
 */
async function open(port: number, options: RequestOptions): Promise<IncomingMessage> {
  const outgoing = request({ host: '127.0.0.1', port, agent: false, ...options });
  if (options.method === 'PUT') large().pipe(outgoing);
  else outgoing.end();
  const [reply] = await once(outgoing, 'response');
  if (reply.statusCode !== 200) throw new Error(`HTTP ${reply.statusCode}`);
  return reply;
}

/**
 * The clock covers connecting, sending and the whole reply. Without resume() nobody would read the
 * body and the stream would not finish.
 */
async function timeOf(port: number, options: RequestOptions): Promise<number> {
  const began = performance.now();
  await finished((await open(port, options)).resume());
  return performance.now() - began;
}

async function smallExchange(port: number): Promise<number> {
  const agent = new Agent({ keepAlive: true });
  const times: number[] = [];
  while (times.length < SMALL_REQUESTS) times.push(await timeOf(port, { agent }));
  agent.destroy();
  return median(times);
}

/** How many megabytes the service gets rid of while its client reads nothing. */
async function sentUnread(port: number): Promise<number> {
  const before = produced;
  const reply = await open(port, WAYS.下载);
  await wait(2000);
  reply.destroy();
  return produced - before;
}

/** Starts the pipe with a client certificate from the console's authority. */
async function startBarePipe({ data }: App, agentPort: number) {
  const stored = new (await initSql()).Database(readFileSync(join(data, 'kvr.db')));
  // The values come as a list of rows, and String() of [['abc']] is 'abc'. A missing key yields no
  // result at all, and the access then throws.
  const read = (key: string) =>
    String(stored.exec('SELECT value FROM config WHERE key = ?', [key])[0]!.values);
  const issuer = { key: read('ca:key'), cert: read('ca:cert') };
  const client = await issueCertificate({
    purpose: 'client',
    commonName: 'Bare pipe',
    notBefore: new Date(Date.now() - 60_000),
    notAfter: new Date(Date.now() + 3_600_000),
    issuer,
  });
  const child = fork('test/bench/bare-pipe.mjs', { execArgv: [] });
  child.send({ host: '127.0.0.1', port: agentPort, ...client, ca: issuer.cert });
  const [ports] = await once(child, 'message');
  return { ...(ports as Record<RelaylineMode, number>), stop: () => child.kill() };
}

export async function run() {
  const app = await openTimedApp();
  const service = createServer((incoming, response) => {
    if (incoming.url === WAYS.下载.path) large().pipe(response);
    else incoming.resume().on('end', () => response.end('ok'));
  });
  await once(service.listen(0, '127.0.0.1'), 'listening');
  const remotePort = (service.address() as AddressInfo).port;
  const fleet = fleetOf(app.page);
  const node = await fleet.startNode(1);
  node.relayline.allow(remotePort);
  const bare = await startBarePipe(app, node.port);
  const ports: Record<RelaylineMode, number> = { tunnel: await freePort(), proxy: await freePort() };
  for (const mode of Object.values(MODES)) {
    const forward = { localPort: ports[mode], nodeId: 1, remotePort, mode };
    await app.page.evaluate((forward) => api.relaylineStart(forward), forward);
  }
  // The overview would go on asking the node meanwhile.
  await app.page.evaluate(() => void (location.hash = '/system/relayline'));
  await app.shows('运行中');

  const figures: Figures = {};
  // The answer is dropped: this reading ends the interval of the start-up, so that the later one
  // covers the transfers.
  await app.stallSinceLast();
  const { grown } = await measure(app, async () => {
    for (const [way, options] of Object.entries(WAYS))
      for (const [label, mode] of Object.entries(MODES)) {
        // The bare pipe needs the node's full route, such as /relayline/40000/large; the console's
        // port already stands for its remote port.
        const path = mode === 'proxy' ? `/relayline/${remotePort}${options.path}` : options.path;
        const [own, piped]: [number[], number[]] = [[], []];
        // In turns, so that a busy moment of the machine meets both.
        for (let round = 0; round < ROUNDS; round++) {
          piped.push(await timeOf(bare[mode], { ...options, path }));
          own.push(await timeOf(ports[mode], options));
        }
        figures[`${label}${way} 1 GiB`] = figure((MEGABYTES * 1000) / median(own), 'MB/s');
        // Times are the inverse of speeds: 1600 ms for the pipe against 2000 ms here gives 0.8,
        // the lowest ratio allowed.
        figures[`${label}${way}，与裸管道之比`] = figure(median(piped) / median(own), '', { atLeast: 0.8 });
      }
  });
  figures.主进程内存增长 = figure(grown, 'MB', { atMost: 64 });
  figures.主进程最长停顿 = ms(await app.stallSinceLast(), { atMost: 50 });

  const extra = (await smallExchange(ports.tunnel)) - (await smallExchange(bare.tunnel));
  figures.透明转发的小往返比裸管道多 = ms(extra, { atMost: 2 });
  const proxied = vi.spyOn(node.relayline, 'proxy');
  await smallExchange(ports.proxy);
  // Requests on a kept-alive connection share one socket object, so the set's size is the number
  // of connections: 200 calls on one socket count as 1.
  const connections = new Set(proxied.mock.calls.map(([{ socket }]) => socket));
  figures[`代理转发连续 ${SMALL_REQUESTS} 个请求所用连接`] = figure(connections.size, '条', { atMost: 1 });
  for (const [label, mode] of Object.entries(MODES))
    figures[`${label}的客户端不读时，服务发出`] = figure(await sentUnread(ports[mode]), 'MB', { atMost: 64 });

  bare.stop();
  await app.close();
  await fleet.stop();
  // close() alone would go on waiting for connections that are still busy.
  service.close().closeAllConnections();
  return figures;
}
