import {
  BrowserWindow,
  ipcMain,
  type IpcMainEvent,
  type IpcMainInvokeEvent,
  type WebContents,
} from 'electron';
import type { EventChannel, MessageChannel, RequestChannel, Signature } from '@bridge/declare';
import { isFault } from '@bridge/fault';
import { logger } from './logger';
import { translated } from './reason';

/** What a window sends is unknown until a check has named it. */
type Unchecked<F extends Signature> = UncheckedEach<Parameters<F>>;
type UncheckedEach<Values extends unknown[]> = { [I in keyof Values]: unknown };
type Result<F extends Signature> = ReturnType<F> | Promise<ReturnType<F>>;

/**
 * Whether a message comes from the page of one of the application's windows, and not from a frame in it or from a page
 * of the built-in browser: Electron delivers the messages of all.
 */
export function isFromOwnPage({ sender, senderFrame }: IpcMainEvent | IpcMainInvokeEvent): boolean {
  if (sender.getType() === 'window' && senderFrame?.parent === null) return true;
  logger.warning('消息处理', `已拒绝来自其他页面的消息: ${senderFrame?.url ?? sender.getURL()}`);
  return false;
}

function checkSender(event: IpcMainInvokeEvent): WebContents {
  if (!isFromOwnPage(event)) throw new Error('只有本程序的窗口可以发送请求');
  return event.sender;
}

/** The log keeps the words of a fault, also of one that was told in others since. */
function logFault(error: unknown): void {
  for (let cause = error; cause instanceof Error; cause = cause.cause)
    if (isFault(cause)) return void logger.error('程序出错', cause.stack);
}

async function answered<Answer>(answer: () => Answer): Promise<Awaited<Answer>> {
  try {
    return await answer();
  } catch (error) {
    logFault(error);
    throw translated(error);
  }
}

/** Serves a request. A thrown error rejects the page's call with its message. */
export function handle<F extends Signature>(
  { channel }: RequestChannel<F>,
  handler: (...args: Unchecked<F>) => Result<F>,
): void {
  ipcMain.handle(channel, (event, ...args) => {
    checkSender(event);
    return answered(() => handler(...(args as Unchecked<F>)));
  });
}

/** The same for handlers that must know which window's page sent the request. */
export function handleFrom<F extends Signature>(
  { channel }: RequestChannel<F>,
  handler: (sender: WebContents, ...args: Unchecked<F>) => Result<F>,
): void {
  ipcMain.handle(channel, (event, ...args) => {
    const page = checkSender(event);
    return answered(() => handler(page, ...(args as Unchecked<F>)));
  });
}

/** Serves a one-way message. Nobody waits for it, so a failure ends in the log. */
export function listen<F extends Signature>(
  { channel }: MessageChannel<F>,
  listener: (sender: WebContents, ...args: Unchecked<F>) => unknown,
): void {
  ipcMain.on(channel, async (event, ...args) => {
    if (!isFromOwnPage(event)) return;
    try {
      await listener(event.sender, ...(args as Unchecked<F>));
    } catch (error) {
      logger.error('消息处理', `${channel}: ${messageOf(error)}`);
    }
  });
}

/** Sends an event to one window's page; nothing happens when that page is gone. */
export function tell<F extends Signature>(
  page: WebContents | null | undefined,
  { channel }: EventChannel<F>,
  ...payload: Parameters<F>
): void {
  if (page && !page.isDestroyed()) page.send(channel, ...payload);
}

/** Sends an event to all of the application's own windows, and to no page that they have embedded. */
export function tellWindows<F extends Signature>(event: EventChannel<F>, ...payload: Parameters<F>): void {
  for (const window of BrowserWindow.getAllWindows()) tell(window.webContents, event, ...payload);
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

/** What the operator reads of a failure that does not reject a page's call. */
export function textOf(error: unknown, fallback: string): string {
  logFault(error);
  const told = translated(error);
  return (!isFault(told) && messageOf(told)) || fallback;
}
