/*
 * Routes messages from pages to handlers in the main process. A 'send' message is emitted as an
 * event and gets no answer; other kinds call the one handler of their channel, and the result or
 * failure goes back under the message's id. Two separate instances keep the layer's channels apart
 * from the application's, so the same name can exist in both.
 */
import { EventEmitter } from 'node:events';
import type { FromPage } from '../messages';
import type { WebContents } from './webContents';

type Handler = Parameters<Electron.IpcMain['handle']>[1];

class IpcMain
  extends EventEmitter
  implements Pick<Electron.IpcMain, 'handle' | 'handleOnce' | 'removeHandler'>
{
  #handlers = new Map<string, Handler>();

  handle(channel: string, handler: Handler) {
    if (this.#handlers.has(channel))
      throw new Error(`Attempted to register a second handler for '${channel}'`);
    this.#handlers.set(channel, handler);
  }

  handleOnce(channel: string, handler: Handler) {
    this.handle(channel, (event, ...args) => {
      // Removed before the handler runs, so a second call finds none even while the first is still
      // pending.
      this.removeHandler(channel);
      return handler(event, ...args);
    });
  }

  removeHandler(channel: string) {
    this.#handlers.delete(channel);
  }

  /**
   * Being async, it turns a missing handler or a synchronous throw into a rejection, which
   * receiveFromPage reports to the page.
   */
  async call(event: Electron.IpcMainInvokeEvent, channel: string, args: unknown[]): Promise<unknown> {
    const handler = this.#handlers.get(channel);
    if (!handler) throw new Error(`No handler registered for '${channel}'`);
    return handler(event, ...args);
  }
}

export const ipcMain = new IpcMain().setMaxListeners(0);
/** The layer's own channels, which the application never sees. */
export const internalIpc = new IpcMain().setMaxListeners(0);

export async function receiveFromPage(contents: WebContents, message: FromPage) {
  const { channel, args } = message;
  const ipc = message.internal ? internalIpc : ipcMain;
  const event = {
    sender: contents,
    senderFrame: contents.mainFrame,
    frameId: 1,
    processId: contents.id,
    reply: (replyChannel: string, ...values: unknown[]) => contents.send(replyChannel, ...values),
  } as unknown as Electron.IpcMainEvent & Electron.IpcMainInvokeEvent;

  if (message.kind === 'send') return void ipc.emit(channel, event, ...args);
  const { id } = message;
  try {
    const result = await ipc.call(event, channel, args);
    // Posting inside the try means that a result which makes post throw is answered with a
    // failure.
    contents.post({ kind: 'result', id, result });
  } catch (error) {
    if (!message.internal) console.error(`Error occurred in handler for '${channel}':`, error);
    contents.post({ kind: 'failure', id, message: `Error invoking remote method '${channel}': ${error}` });
  }
}
