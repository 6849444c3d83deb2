/*
 * Follows one download that Chromium writes to a temporary path, and moves the file to its final
 * place at the end. Each event goes to `progress`, which updates the counts; the closing event
 * waits for `placed`, then moves or removes the temporary file and emits 'done'. The save path
 * therefore has to be set before `placed` settles.
 */
import { EventEmitter } from 'node:events';
import { copyFile, mkdir, rename, rm } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { Protocol } from 'devtools-protocol';

type Covered = Pick<
  Electron.DownloadItem,
  | 'canResume'
  | 'cancel'
  | 'getFilename'
  | 'getReceivedBytes'
  | 'getSavePath'
  | 'getStartTime'
  | 'getState'
  | 'getTotalBytes'
  | 'getURL'
  | 'getURLChain'
  | 'hasUserGesture'
  | 'isPaused'
  | 'pause'
  | 'resume'
  | 'setSavePath'
>;

async function move(from: string, to: string) {
  await mkdir(dirname(to), { recursive: true });
  // A rename cannot cross file systems. The copy comes first, so the source is removed only once
  // the copy has succeeded.
  await rename(from, to).catch(async () => {
    await copyFile(from, to); // the other file system
    await rm(from);
  });
}

export class DownloadItem extends EventEmitter implements Covered {
  #state: ReturnType<Electron.DownloadItem['getState']> = 'progressing';
  #received = 0;
  #total = 0;
  #savePath = '';
  /**
   * Kept apart from `#state`, which stays 'progressing' until the temporary file has been dealt
   * with.
   */
  #cancelled = false;
  /** Until the operator has said where to save it, a finished download waits. */
  placed: Promise<unknown> = Promise.resolve();
  readonly #startTime = Date.now() / 1000;

  constructor(
    readonly request: { urls: string[]; isPressed: boolean },
    readonly filename: string,
    /** Where Chromium writes it meanwhile. */
    readonly temporaryPath: string,
    readonly stop: () => void,
  ) {
    super();
  }

  /**
   * The last address is the one reached after redirects; `urls` must not be empty.
   */
  getURL = () => this.request.urls.at(-1)!;
  getURLChain = () => this.request.urls;
  hasUserGesture = () => this.request.isPressed;
  getFilename = () => this.filename;
  getReceivedBytes = () => this.#received;
  getTotalBytes = () => this.#total;
  getState = () => this.#state;
  getSavePath = () => this.#savePath;
  getStartTime = () => this.#startTime;
  setSavePath(path: string) {
    this.#savePath = path;
  }

  cancel() {
    if (this.#state !== 'progressing') return;
    this.#cancelled = true;
    this.stop();
  }

  // The protocol has no way to hold a download: it simply goes on.
  pause() {}
  resume() {}
  isPaused = () => false;
  canResume = () => false;

  async progress({ state, receivedBytes, totalBytes }: Protocol.Browser.DownloadProgressEvent) {
    this.#received = receivedBytes;
    this.#total = totalBytes;
    if (state === 'inProgress') return void this.emit('updated', {}, 'progressing');
    // While this waits for `placed`, the state is still 'progressing', so `cancel` can discard
    // even a download that Chromium has completed.
    this.#state = await this.#finish(state === 'completed');
    this.emit('done', {}, this.#state);
  }

  async #finish(complete: boolean) {
    await this.placed;
    if (complete && this.#savePath && !this.#cancelled) {
      try {
        await move(this.temporaryPath, this.#savePath);
        return 'completed';
      } catch (error) {
        console.error(`A download could not be saved as ${this.#savePath}:`, error);
      }
    }
    // Reached after a cancel, an interruption or a failed move, and also when no save path was
    // set, which counts as 'interrupted'. `force` accepts that the file may not exist.
    await rm(this.temporaryPath, { force: true });
    return this.#cancelled ? 'cancelled' : 'interrupted';
  }
}
