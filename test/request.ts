import { EventEmitter } from 'node:events';
import { ipcMain, type WebContents } from 'electron';
import { vi } from 'vitest';
import type { Api } from '@bridge/api';
import { channels, type MessageName, type RequestName } from '@bridge/channels';

/** What Electron says of a message that comes from a window's own page. */
export const eventFrom = (sender: WebContents) =>
  ({ sender: Object.assign(sender, { getType: () => 'window' }), senderFrame: { parent: null } }) as never;

/** Asks the main process as a page does, with whatever a page might send. For tests with the stub of electron. */
export const request = <Name extends RequestName>(
  name: Name,
  ...args: unknown[]
): Promise<Awaited<ReturnType<Api[Name]>>> => requestFrom(new EventEmitter() as WebContents, name, ...args);

/** The same for requests whose handler must know which page asks. */
export async function requestFrom<Name extends RequestName>(
  sender: WebContents,
  name: Name,
  ...args: unknown[]
): Promise<Awaited<ReturnType<Api[Name]>>> {
  const [, handler] = vi
    .mocked(ipcMain.handle)
    .mock.calls.find(([channel]) => channel === channels[name].channel)!;
  return handler(eventFrom(sender), ...args);
}

/** Tells the main process something as a page does. */
export const send = (name: MessageName, ...args: unknown[]) => sendFrom({} as WebContents, name, ...args);

export function sendFrom(sender: WebContents, name: MessageName, ...args: unknown[]): void {
  const { channel } = channels[name];
  const [, listener] = vi.mocked(ipcMain.on).mock.calls.find(([known]) => known === channel)!;
  listener(eventFrom(sender), ...args);
}

/** A page that keeps what it is told. */
export function listeningPage() {
  const told: [channel: string, payload: unknown][] = [];
  const page = { isDestroyed: () => false, send: (...event: (typeof told)[number]) => told.push(event) };
  return { page: page as unknown as WebContents, told };
}
