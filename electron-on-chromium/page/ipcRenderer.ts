/*
 * Carries named messages between the page's scripts and the main process over one WebSocket, which
 * opens as soon as the module loads. Two emitters come from the same factory, one for the
 * application and one for internal traffic; they share the socket, the id counter and the table of
 * pending calls, but each keeps its own listeners. An invoke stores its promise under a new id and
 * settles when a result or failure with that id arrives. An incoming event goes to the emitter
 * that its internal flag selects.
 */
import type { FromPage, ToPage } from '../messages';
import { decode, encode } from '../wire';
import { cloned } from './contextBridge';

type Listener = Parameters<Electron.IpcRenderer['on']>[1];

/** Replaced by the main process with the address of this window's own line. */
declare const lineToMain: string;

const line = new WebSocket(lineToMain);
line.binaryType = 'arraybuffer';
const beforeOpen: Uint8Array<ArrayBuffer>[] = [];
const pending = new Map<number, { resolve(result: unknown): void; reject(error: Error): void }>();
let lastId = 0;

function post(message: FromPage) {
  const bytes = encode(message);
  if (line.readyState === WebSocket.CONNECTING) beforeOpen.push(bytes);
  else line.send(bytes);
}

// splice empties the queue while handing it over, so what was posted during connecting goes out
// once and in its original order.
line.onopen = () => beforeOpen.splice(0).forEach((bytes) => line.send(bytes));
line.onmessage = ({ data }) => receive(decode(new Uint8Array(data as ArrayBuffer)) as ToPage);

function receive(message: ToPage) {
  if (message.kind === 'event') {
    return (message.internal ? internalIpc : ipcRenderer).emit(message.channel, message.args);
  }
  const call = pending.get(message.id);
  // An id is answered once; for an unknown one, call is undefined and nothing happens.
  pending.delete(message.id);
  if (message.kind === 'failure') call?.reject(new Error(message.message));
  else call?.resolve(message.result);
}

function createIpc(internal: boolean) {
  const listeners = new Map<string, Listener[]>();

  function emit(channel: string, args: unknown[]) {
    const event = { sender: ipc, ports: [] } as unknown as Electron.IpcRendererEvent;
    // Adding and removing put a new array in the map instead of changing this one, so a listener
    // that removes itself does not make the loop skip its neighbour.
    for (const listener of listeners.get(channel) ?? []) {
      try {
        listener(event, ...args);
      } catch (error) {
        reportError(error); // one listener's fault is not the next one's
      }
    }
  }

  const ipc = {
    emit,
    invoke: async (channel: string, ...args: unknown[]) => {
      // Arguments that cannot be cloned reject the promise, as the function is async, and leave
      // nothing in pending. In send the same error is thrown at the caller.
      const message = { kind: 'invoke', internal, id: ++lastId, channel, args: cloned(args) } as const;
      return new Promise<unknown>((resolve, reject) => {
        pending.set(message.id, { resolve, reject });
        post(message);
      });
    },
    send: (channel: string, ...args: unknown[]) =>
      post({ kind: 'send', internal, channel, args: cloned(args) }),
    on(channel: string, listener: Listener) {
      listeners.set(channel, [...(listeners.get(channel) ?? []), listener]);
      return ipc;
    },
    once(channel: string, listener: Listener) {
      const onlyOnce: Listener = (event, ...args) => {
        // Removed before the call, so a message emitted from inside the listener does not run it
        // again.
        ipc.removeListener(channel, onlyOnce);
        listener(event, ...args);
      };
      return ipc.on(channel, onlyOnce);
    },
    removeListener(channel: string, listener: Listener) {
      const kept = listeners.get(channel) ?? [];
      // Takes away one registration, the latest, if a listener was added twice. When it is not
      // found the index is -1, which matches no place, and all stay.
      const index = kept.lastIndexOf(listener);
      listeners.set(
        channel,
        kept.filter((_, place) => place !== index),
      );
      return ipc;
    },
    removeAllListeners(channel?: string) {
      if (channel === undefined) listeners.clear();
      else listeners.delete(channel);
      return ipc;
    },
    listeners: (channel: string) => listeners.get(channel) ?? [],
    listenerCount: (channel: string) => listeners.get(channel)?.length ?? 0,
  };
  return { ...ipc, addListener: ipc.on, off: ipc.removeListener };
}

export const ipcRenderer = createIpc(false);
export const internalIpc = createIpc(true);
