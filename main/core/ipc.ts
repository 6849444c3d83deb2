import { ipcMain, type WebContents } from 'electron';
import type { EventName, MessageName, RequestName, SignatureOf } from '@bridge/channels';
import { logger } from './logger';

/** What a window sends is unknown until a check has named it. */
type Unchecked<C extends RequestName | MessageName> = UncheckedEach<Parameters<SignatureOf<C>>>;
type UncheckedEach<Values extends unknown[]> = { [I in keyof Values]: unknown };
type Result<C extends RequestName> = ReturnType<SignatureOf<C>> | Promise<ReturnType<SignatureOf<C>>>;

/** Serves a request. A thrown error rejects the page's call with its message. */
export function handle<C extends RequestName>(
  channel: C,
  handler: (...args: Unchecked<C>) => Result<C>,
): void {
  ipcMain.handle(channel, (_event, ...args) => handler(...(args as Unchecked<C>)));
}

/** The same for handlers that must know which window's page sent the request. */
export function handleFrom<C extends RequestName>(
  channel: C,
  handler: (sender: WebContents, ...args: Unchecked<C>) => Result<C>,
): void {
  ipcMain.handle(channel, (event, ...args) => handler(event.sender, ...(args as Unchecked<C>)));
}

/** Serves a one-way message. Nobody waits for it, so a failure ends in the log. */
export function listen<C extends MessageName>(
  channel: C,
  listener: (sender: WebContents, ...args: Unchecked<C>) => unknown,
): void {
  ipcMain.on(channel, async (event, ...args) => {
    try {
      await listener(event.sender, ...(args as Unchecked<C>));
    } catch (error) {
      logger.error('消息处理', `${channel}: ${messageOf(error)}`);
    }
  });
}

/** Sends an event to one window's page; nothing happens when that page is gone. */
export function tell<C extends EventName>(
  page: WebContents | null | undefined,
  channel: C,
  ...payload: Parameters<SignatureOf<C>>
): void {
  if (page && !page.isDestroyed()) page.send(channel, ...payload);
}

/** Logs a handler's failure under the family's title and passes it on. */
export const logged =
  <Args extends unknown[], Result>(title: string, failed: string, handler: (...args: Args) => Result) =>
  async (...args: Args): Promise<Awaited<Result>> => {
    try {
      return await handler(...args);
    } catch (error) {
      logger.error(title, failed + messageOf(error));
      throw error;
    }
  };

export function messageOf(error: unknown): string {
  if (!(error instanceof Error)) return String(error);
  // A host with several addresses fails without a message of its own.
  return error.message || ((error as NodeJS.ErrnoException).code ?? '');
}
