/*
 * Turns two byte streams into typed conversations with a browser and its pages. A command gets a
 * fresh number and waits in a map until a reply with that number settles its promise; a message
 * without a number is an event and goes to the listeners of its session. All sessions share the
 * pipes, the counter and the map of waiting calls. Once the browser's stream closes, waiting and
 * later calls are rejected.
 */
import { EventEmitter } from 'node:events';
import type { Readable, Writable } from 'node:stream';
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping.js';

type Commands = ProtocolMapping.Commands;
type Events = ProtocolMapping.Events;
interface Message {
  id?: number;
  sessionId?: string;
  method: string;
  params: unknown;
  result: unknown;
  error?: { message: string };
}

/** A conversation with the browser itself or with one of its pages. */
export interface DevTools {
  send<Method extends keyof Commands>(
    method: Method,
    params?: Commands[Method]['paramsType'][0],
  ): Promise<Commands[Method]['returnType']>;
  on<Event extends keyof Events>(event: Event, listener: (params: Events[Event][0]) => void): void;
}

export interface DevToolsConnection extends DevTools {
  session(id: string): DevTools;
}

/** A listener's exception is reported as uncaught, but only after the messages behind its event have been read. */
const isolated =
  <Params>(listener: (params: Params) => void) =>
  (params: Params) => {
    try {
      listener(params);
    } catch (error) {
      // Thrown directly, the error would leave the emitter and the loop over the chunk, and the
      // messages behind it would be lost.
      queueMicrotask(() => {
        throw error;
      });
    }
  };

/** Speaks the DevTools protocol over a pair of pipes: JSON texts, each ended by a NUL byte. */
export function connectDevTools(toBrowser: Writable, fromBrowser: Readable): DevToolsConnection {
  const pending = new Map<
    number,
    { method: string; resolve(result: never): void; reject(error: Error): void }
  >();
  // The key undefined stands for the browser itself, whose messages carry no session id.
  const listeners = new Map<string | undefined, EventEmitter>();
  let lastId = 0;
  let gone = false;

  function listenersOf(sessionId?: string) {
    let emitter = listeners.get(sessionId);
    // Zero lifts Node's limit, above which it warns of a leak.
    if (!emitter) listeners.set(sessionId, (emitter = new EventEmitter().setMaxListeners(0)));
    return emitter;
  }

  const conversation = (sessionId?: string): DevTools => ({
    send: (method, params) =>
      new Promise((resolve, reject) => {
        if (gone) return reject(new Error(`${method}: the browser has ended`));
        pending.set(++lastId, { method, resolve, reject });
        // JSON.stringify leaves out an undefined sessionId, which addresses the command to the
        // browser itself.
        toBrowser.write(JSON.stringify({ id: lastId, method, params, sessionId }) + '\0');
      }),
    on: (event, listener) => void listenersOf(sessionId).on(event, isolated(listener)),
  });

  function receive(message: Message) {
    if (message.id === undefined) {
      listenersOf(message.sessionId).emit(message.method, message.params);
      // Dropped only after the event has been emitted, so the session's listeners are not cut off
      // early and the map does not grow with each closed page.
      if (message.method === 'Target.detachedFromTarget') {
        listeners.delete((message.params as { sessionId: string }).sessionId);
      }
      return;
    }
    const call = pending.get(message.id);
    pending.delete(message.id);
    if (message.error) call?.reject(new Error(`${call.method}: ${message.error.message}`));
    else call?.resolve(message.result as never);
  }

  toBrowser.on('error', () => {}); // a browser that ends in the middle of a write is noticed below
  fromBrowser.on('close', () => {
    gone = true;
    for (const call of pending.values()) call.reject(new Error(`${call.method}: the browser has ended`));
    pending.clear();
  });
  onEachText(fromBrowser, (text) => receive(JSON.parse(text)));
  return { ...conversation(), session: conversation };
}

/**
 * Cuts the stream at NUL bytes, however the chunks fall: "a\0b" followed by "c\0" gives "a" and
 * then "bc". Bytes are decoded only once a text is whole, since a chunk may end inside a
 * multi-byte character.
 */
function onEachText(input: Readable, listener: (text: string) => void) {
  let parts: Buffer[] = [];
  input.on('data', (chunk: Buffer) => {
    let start = 0;
    for (let end = chunk.indexOf(0); end !== -1; end = chunk.indexOf(0, start)) {
      const text = Buffer.concat([...parts, chunk.subarray(start, end)]).toString();
      parts = [];
      start = end + 1;
      listener(text);
    }
    if (start < chunk.length) parts.push(chunk.subarray(start));
  });
}
