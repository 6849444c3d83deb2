/*
 * Keeps one Session for each partition string and opens its Chromium context when the context
 * function is called. A named partition gets a context of its own in the browser for web views,
 * while the others use the browser for windows. Cookies and permissions are handed that same
 * context function, so the three work on one context. The setters store the application's handlers
 * on the session or pass them to its permissions.
 */
import { EventEmitter } from 'node:events';
import { viewsBrowser, windowsBrowser, type Browser } from '../chromium/browser';
import { once } from '../once';
import type { VerifyCertificate } from './certificates';
import { createCookies } from './cookies';
import { followDownloads } from './downloads';
import { createPermissions, type PermissionCheckHandler, type PermissionRequestHandler } from './permissions';

/** What Chromium keeps apart from other sessions: its own cookies, stores and permissions. */
export interface BrowserContext {
  browser: Browser;
  /** Undefined for the context of the application's windows, the only one that outlives the run. */
  browserContextId?: string;
}

type Covered = Pick<
  Electron.Session,
  'setCertificateVerifyProc' | 'setPermissionCheckHandler' | 'setPermissionRequestHandler'
>;

export class Session extends EventEmitter implements Covered {
  verifyCertificate: VerifyCertificate = null;
  /**
   * The arrow reads the partition when it is called, not while the fields are set up, where the
   * constructor's parameter may not have been assigned yet.
   */
  readonly context = once(() => this.#open());
  readonly cookies = createCookies(this.context);
  readonly permissions = createPermissions(this.context);

  constructor(readonly partition: string) {
    super();
  }

  async #open() {
    const context: BrowserContext = { browser: windowsBrowser() };
    if (this.partition) {
      context.browser = viewsBrowser();
      // Chromium discards this context, with its cookies and stores, once the devtools connection
      // that made it ends.
      const created = await context.browser.devtools.send('Target.createBrowserContext', {
        disposeOnDetach: true,
      });
      context.browserContextId = created.browserContextId;
    }
    // Whoever awaits the context, as the making of a web view does, gets it after downloads are
    // being followed.
    await followDownloads(this, context);
    return context;
  }

  setCertificateVerifyProc(verify: VerifyCertificate) {
    this.verifyCertificate = verify;
  }
  setPermissionRequestHandler(handler: PermissionRequestHandler) {
    this.permissions.setRequestHandler(handler);
  }
  setPermissionCheckHandler(handler: PermissionCheckHandler) {
    this.permissions.setCheckHandler(handler);
  }
}

const sessions = new Map<string, Session>();

/**
 * A second call with the same string returns the same object, handlers included.
 */
function fromPartition(partition: string) {
  let known = sessions.get(partition);
  if (!known) sessions.set(partition, (known = new Session(partition)));
  return known;
}

export const session = {
  fromPartition,
  get defaultSession() {
    return fromPartition('');
  },
};
