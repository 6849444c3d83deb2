import { ipcMain, type IpcMainEvent, type WebContents } from 'electron';
import type { EventChannel, Signature } from '@bridge/declare';
import { isFromOwnPage } from './ipc';

/** A stream that can be paused: a socket, a shell's stream. */
interface Source {
  pause(): void;
  resume(): void;
}

/** On its way to a page. Whatever comes next, such as the reaction to Ctrl-C, has to wait for all of it. */
const MOST_UNDER_WAY = 128 * 1024;

let flowCount = 0;

/**
 * Events that a source may write faster than a page can show them, such as a terminal's output. The source pauses until
 * the page's listeners are done, for which they may return a promise.
 */
export function openFlow<F extends Signature>(
  page: WebContents,
  { channel }: EventChannel<F>,
  source: Source,
  mostUnderWay = MOST_UNDER_WAY,
) {
  const taken = `flow:${++flowCount}`;
  let underWay = 0;
  let paused = false;

  function count(size: number): void {
    underWay += size;
    const full = paused ? underWay > mostUnderWay / 2 : underWay > mostUnderWay;
    if (full === paused) return;
    paused = full;
    if (paused) source.pause();
    else source.resume();
  }

  let waiting: unknown[][] = [];
  let waitingSize = 0;
  function send(): void {
    if (waiting.length && !page.isDestroyed()) page.send('flow', taken, waitingSize, channel, waiting);
    waiting = [];
    waitingSize = 0;
  }

  const hear = (event: IpcMainEvent, size: number) => {
    if (event.sender === page && isFromOwnPage(event)) count(-size);
  };
  ipcMain.on(taken, hear);
  return {
    /** The size in characters or bytes. What comes together travels together: each journey costs as much as many KB. */
    tell(size: number, ...payload: Parameters<F>): void {
      if (!waiting.length) setImmediate(send);
      waiting.push(payload);
      waitingSize += size;
      count(size);
    },
    /** Whatever is sent to the page afterwards comes after all of this. */
    flush: send,
    /** Flushes for the last time. */
    end(): void {
      send();
      ipcMain.off(taken, hear);
    },
  };
}
