import { contextBridge, ipcRenderer, webUtils, type IpcRendererEvent } from 'electron';
import type { Api } from './api';
import { channels } from './channels';
import type { Channel } from './declare';

type Listener = (...payload: unknown[]) => void;

function listen(channel: string, callback: Listener): () => void {
  const listener = (_event: IpcRendererEvent, ...payload: unknown[]) => callback(...payload);
  ipcRenderer.on(channel, listener);
  return () => void ipcRenderer.removeListener(channel, listener);
}

/** What a source writes faster than the page takes it. The main process is notified when all listeners are done. */
ipcRenderer.on('flow', async (event, taken: string, size: number, channel: string, payloads: unknown[][]) => {
  const listeners = ipcRenderer.listeners(channel);
  async function hear(listener: (typeof listeners)[number], payload: unknown[]) {
    try {
      await listener(event, ...payload);
    } catch (error) {
      console.error(error);
    }
  }
  await Promise.all(payloads.flatMap((payload) => listeners.map((listener) => hear(listener, payload))));
  ipcRenderer.send(taken, size);
});

function getDroppedPath(file: unknown): string {
  try {
    return webUtils.getPathForFile(file as File);
  } catch {
    return '';
  }
}

function methodOf({ kind, channel }: Channel) {
  switch (kind) {
    case 'request':
      return (...args: unknown[]) => ipcRenderer.invoke(channel, ...args);
    case 'message':
      return (...args: unknown[]) => ipcRenderer.send(channel, ...args);
    case 'event':
      return (callback: Listener) => listen(channel, callback);
    case 'eventEnd':
      return () => void ipcRenderer.removeAllListeners(channel);
  }
}

const methods = Object.entries(channels).map(([name, declared]) => [
  name,
  declared.kind === 'local' ? getDroppedPath : methodOf(declared),
]);
const api = Object.fromEntries(methods) as Api;

try {
  if (process.contextIsolated) contextBridge.exposeInMainWorld('api', api);
  else Object.assign(globalThis, { api });
} catch {
  // A page without the bridge can do nothing; there is nobody to tell.
}
