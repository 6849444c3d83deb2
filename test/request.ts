import { ipcMain, type WebContents } from 'electron';
import { vi } from 'vitest';
import type { EventName, MessageName, RequestName, SignatureOf } from '@bridge/channels';

type AnswerOf<C extends RequestName> = Promise<Awaited<ReturnType<SignatureOf<C>>>>;

/** Asks the main process as a page does, with whatever a page might send. For tests with the stub of electron. */
export const request = <C extends RequestName>(channel: C, ...args: unknown[]): AnswerOf<C> =>
  requestFrom({} as WebContents, channel, ...args);

/** The same for requests whose handler must know which page asks. */
export async function requestFrom<C extends RequestName>(
  sender: WebContents,
  channel: C,
  ...args: unknown[]
): AnswerOf<C> {
  const [, handler] = vi.mocked(ipcMain.handle).mock.calls.find(([name]) => name === channel)!;
  return handler({ sender } as never, ...args);
}

/** Tells the main process something as a page does. */
export function send(channel: MessageName, ...args: unknown[]): void {
  const [, listener] = vi.mocked(ipcMain.on).mock.calls.find(([name]) => name === channel)!;
  listener({} as never, ...args);
}

/** A page that keeps what it is told. */
export function listeningPage() {
  const told: [channel: EventName, payload: unknown][] = [];
  const page = { isDestroyed: () => false, send: (...event: (typeof told)[number]) => told.push(event) };
  return { page: page as unknown as WebContents, told };
}
