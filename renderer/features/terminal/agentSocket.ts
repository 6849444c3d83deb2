import type { TransportWsEvent } from '@bridge/transport';

type SocketEvent = Exclude<TransportWsEvent, { event: 'created' }>;
type Created = Extract<TransportWsEvent, { event: 'created' }>;

interface Talk {
  nodeId: number;
  subpath: string;
  /** May return a promise, which makes the node wait with more. None once the page has closed its side. */
  hear?: (event: SocketEvent) => unknown;
  connId?: number;
}

/** Asked for and not yet named by the main process, oldest first. */
const unnamed: Talk[] = [];
const talks = new Map<number, Talk>();
let listening = false;

function take({ connId, nodeId, subpath }: Created): void {
  const matching = unnamed.filter((talk) => talk.nodeId === nodeId && talk.subpath === subpath);
  // One who has left may have been refused without a word, so whoever still waits comes first.
  const talk = matching.find(({ hear }) => hear) ?? matching[0];
  if (!talk) return;
  unnamed.splice(unnamed.indexOf(talk), 1);
  if (!talk.hear) return api.wsClose(connId);
  talk.connId = connId;
  talks.set(connId, talk);
}

function listen(): void {
  if (listening) return;
  listening = true;
  api.wsOnEvent((event) => {
    if (event.event === 'created') return take(event);
    return talks.get(event.connId)?.hear?.(event);
  });
}

/** Opens a WebSocket to a node's agent. Any number may be open, to the same place as well. */
export function openAgentSocket(nodeId: number, subpath: string, hear: (event: SocketEvent) => unknown) {
  const talk: Talk = { nodeId, subpath, hear };
  listen();
  unnamed.push(talk);
  api.wsOpen(nodeId, subpath);

  return {
    send(data: unknown): void {
      if (talk.connId !== undefined) api.wsSend(talk.connId, data);
    },
    /** No event follows, whether or not it was open yet. */
    close(): void {
      talk.hear = undefined;
      if (talk.connId === undefined) return;
      talks.delete(talk.connId);
      api.wsClose(talk.connId);
    },
  };
}
