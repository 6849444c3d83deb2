import type { IncomingMessage, ServerResponse } from 'node:http';
import type { WebSocket } from 'ws';
import type { Containers } from './container-engine';
import type { DatabaseServers } from './database-servers';
import type { Relayline } from './relayline';
import type { Sites } from './site-store';
import type { Tasks } from './tasks';
import type { VirtHost } from './virt/host';

export interface Call {
  /** What stands in the path for the route's `:names`. */
  params: Record<string, string>;
  query: URLSearchParams;
  // eslint-disable-next-line @typescript-eslint/no-explicit-any -- the route knows what it is sent
  body: any;
  request: IncomingMessage;
  response: ServerResponse;
}

/** What comes back is sent as JSON; nothing is sent for a route that wrote the response itself. */
export type Answer = (call: Call) => unknown;
export type Talk = (socket: WebSocket, call: Omit<Call, 'body' | 'response'>) => void;

/** What a family of paths can use. Its state lives in its function, so that each peer has its own. */
export interface Peer {
  /** `answer('GET /tasks/:id', ({ params }) => good(…))` */
  answer(route: string, answer: Answer): void;
  /** `talk('/terminal/ws', (socket) => …)` for a WebSocket. */
  talk(path: string, talk: Talk): void;
  /** Long operations that the console can follow. */
  tasks: Tasks;
  /** The node's containers. */
  containers: Containers;
  /** What its MySQL and PostgreSQL containers hold. */
  databaseServers: DatabaseServers;
  /** The node's Incus with its instances. */
  virt: VirtHost;
  /** Its web sites. */
  sites: Sites;
  /** The ports that it forwards. */
  relayline: Relayline;
  /** A folder of this peer's own, which goes when it stops. */
  root: string;
}
export type Family = (peer: Peer) => void;

export const good = (data?: unknown, more: object = {}) => ({ success: true, message: '', data, ...more });

/** Thrown by a route to say no. */
export class Refusal extends Error {
  constructor(
    message: string,
    readonly status = 200,
  ) {
    super(message);
  }
}

interface Route<Does> {
  pattern: RegExp;
  does: Does;
}

function patternOf(route: string): RegExp {
  const names = route.replace(/[.*+?^${}()|[\]\\]/g, '\\$&').replace(/:(\w+)/g, '(?<$1>[^/]+)');
  return new RegExp(`^${names}$`);
}

/** A route added later comes first: a test can replace what a peer usually answers. */
export function keepRoutes<Does>() {
  const routes: Route<Does>[] = [];
  return {
    add: (route: string, does: Does) => void routes.unshift({ pattern: patternOf(route), does }),
    find(asked: string) {
      for (const { pattern, does } of routes) {
        const found = pattern.exec(asked);
        if (found)
          return {
            does,
            params: Object.fromEntries(
              Object.entries(found.groups ?? {}).map(([name, value]) => [name, decodeURIComponent(value)]),
            ),
          };
      }
    },
  };
}
