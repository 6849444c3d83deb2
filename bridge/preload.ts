import { contextBridge, ipcRenderer, webUtils, type IpcRendererEvent } from 'electron';
import type { Api } from './api';
import { channels } from './channels';
import { eventMethodName, methodName } from './names';

type Method = (...args: never[]) => unknown;

function listen(channel: string, callback: (...payload: unknown[]) => void): () => void {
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

function methodsOf(channel: string, kind: string): [string, Method][] {
  if (kind === 'request')
    return [[methodName(channel), (...args: unknown[]) => ipcRenderer.invoke(channel, ...args)]];
  if (kind === 'message')
    return [[methodName(channel), (...args: unknown[]) => ipcRenderer.send(channel, ...args)]];
  return [
    [
      eventMethodName(channel, 'on'),
      (callback: (...payload: unknown[]) => void) => listen(channel, callback),
    ],
    [eventMethodName(channel, 'off'), () => void ipcRenderer.removeAllListeners(channel)],
  ];
}

function getDroppedPath(file: unknown): string {
  try {
    return webUtils.getPathForFile(file as File);
  } catch {
    return '';
  }
}

const methods = Object.entries(channels).flatMap(([channel, { kind }]) => {
  const own = methodsOf(channel, kind);
  // The one method without a channel stands before the downloads.
  return channel === 'download:node-file'
    ? [['getDroppedPath', getDroppedPath] as [string, Method], ...own]
    : own;
});
const api = Object.fromEntries(methods) as unknown as Api;

try {
  if (process.contextIsolated) contextBridge.exposeInMainWorld('api', api);
  else Object.assign(globalThis, { api });
} catch {
  // A page without the bridge can do nothing; there is nobody to tell.
}
