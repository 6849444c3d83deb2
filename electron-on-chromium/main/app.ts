import { EventEmitter } from 'node:events';
import { closeBrowsers } from '../chromium/browser';
import { commandLine } from '../commandLine';
import { applicationFolder, applicationPackage, getPath, setPath } from './paths';
import { isPrevented } from './preventable';

type Covered = Pick<
  Electron.App,
  | 'commandLine'
  | 'disableHardwareAcceleration'
  | 'exit'
  | 'focus'
  | 'getAppPath'
  | 'getLocale'
  | 'getName'
  | 'getPath'
  | 'getVersion'
  | 'isPackaged'
  | 'isReady'
  | 'name'
  | 'quit'
  | 'requestSingleInstanceLock'
  | 'setAppUserModelId'
  | 'setName'
  | 'setPath'
  | 'whenReady'
>;

/** Closes every window, and answers whether the application let all of them go. Set by the windows themselves. */
let closeWindows = () => true;
export const onQuitCloseWindows = (close: () => boolean) => (closeWindows = close);

class App extends EventEmitter implements Covered {
  readonly commandLine = commandLine;
  readonly isPackaged = false;
  name = applicationPackage.productName ?? applicationPackage.name;
  #ready = false;
  #quitting = false;

  constructor() {
    super();
    // After the main script, which may still refuse to start.
    setImmediate(() => {
      if (this.#quitting) return;
      this.#ready = true;
      this.emit('ready', {}, {});
    });
  }

  isReady = () => this.#ready;
  async whenReady() {
    if (!this.#ready) await new Promise((resolve) => this.once('ready', resolve));
  }

  getName = () => this.name;
  setName(name: string) {
    this.name = name;
  }
  getVersion = () => applicationPackage.version;
  getAppPath = () => applicationFolder;
  getPath = getPath;
  setPath = setPath;
  getLocale = () => Intl.DateTimeFormat().resolvedOptions().locale;

  /** The console asks for itself whether another one runs, as that may be one of Electron's. */
  requestSingleInstanceLock = () => true;

  /** Every window, then the application itself, may hold the quit; it can be asked for again later. */
  quit() {
    if (this.#quitting) return;
    this.#quitting = true;
    setImmediate(() => {
      if (isPrevented(this, 'before-quit') || !closeWindows() || isPrevented(this, 'will-quit')) {
        this.#quitting = false;
        return;
      }
      this.exit();
    });
  }

  exit(code = 0) {
    this.#quitting = true;
    this.emit('quit', {}, code);
    void closeBrowsers().finally(() => process.exit(code || process.exitCode));
  }

  allWindowsClosed() {
    if (this.#quitting) return;
    if (!this.emit('window-all-closed')) this.quit();
  }

  focus() {}
  setAppUserModelId() {}
  disableHardwareAcceleration() {}
}

export const app = new App();

process.on('SIGTERM', () => app.quit());
process.on('SIGINT', () => app.quit());
