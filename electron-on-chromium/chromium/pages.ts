import { viewsBrowser, windowsBrowser, type Browser } from './browser';
import type { DevTools } from './devtools';

export interface Page {
  /** Also the id of the page's main frame. */
  targetId: string;
  devtools: DevTools;
  browser: Browser;
}

const arrived = new Map<string, Page>();
const awaited = new Map<string, (page: Page) => void>();
const open = new Map<string, { browser: Browser; destroyed(): void }>();
const prepared = new Map<Browser, Promise<void>>();
let pagesToCome = 0;
let awaitedWindow: ((page: Page) => void) | undefined;

/** Every new page arrives held, so that it can be prepared before its first document. */
async function receivePages(browser: Browser) {
  const { devtools } = browser;
  devtools.on('Target.attachedToTarget', ({ sessionId, targetInfo }) => {
    const page = { targetId: targetInfo.targetId, devtools: devtools.session(sessionId), browser };
    if (targetInfo.openerId) return void refuse(page);
    if (awaitedWindow && !browser.headless) return awaitedWindow(page);
    const take = awaited.get(page.targetId);
    awaited.delete(page.targetId);
    if (take) take(page);
    else if (pagesToCome) arrived.set(page.targetId, page);
    else void release(page);
  });
  devtools.on('Target.targetDestroyed', ({ targetId }) => {
    arrived.delete(targetId);
    open.get(targetId)?.destroyed();
    open.delete(targetId);
  });
  void browser.ended.then(() => {
    for (const page of open.values()) if (page.browser === browser) page.destroyed();
  });
  await Promise.all([
    devtools.send('Target.setDiscoverTargets', { discover: true, filter: [{ type: 'page' }] }),
    devtools.send('Target.setAutoAttach', {
      autoAttach: true,
      waitForDebuggerOnStart: true,
      flatten: true,
      filter: [{ type: 'page' }],
    }),
  ]);
}

/** A page that somebody else has opened, such as a test, is none of ours. */
const release = ({ devtools }: Page) => devtools.send('Runtime.runIfWaitingForDebugger').catch(() => {});

function releaseOthers() {
  arrived.forEach(release);
  arrived.clear();
}

/**
 * No page opens another by itself; its own window-open handler has learnt the address. The pop-up may share its
 * opener's process, so it has to run on until it is closed, but nothing is sent for it.
 */
async function refuse({ targetId, devtools, browser }: Page) {
  await Promise.allSettled([
    devtools.send('Fetch.enable', { patterns: [{ urlPattern: '*' }] }),
    devtools.send('Runtime.runIfWaitingForDebugger'),
    browser.devtools.send('Target.closeTarget', { targetId }),
  ]);
}

function ready(browser: Browser) {
  let preparation = prepared.get(browser);
  if (!preparation) prepared.set(browser, (preparation = receivePages(browser)));
  return preparation;
}

async function createPage(
  browser: Browser,
  options: { width: number; height: number; browserContextId?: string },
) {
  await ready(browser);
  const newWindow = options.browserContextId === undefined;
  pagesToCome++;
  const { targetId } = await browser.devtools
    .send('Target.createTarget', { url: 'about:blank', newWindow, ...options })
    .finally(() => pagesToCome--);
  const page = arrived.get(targetId);
  arrived.delete(targetId);
  if (!pagesToCome) releaseOthers();
  return page ?? new Promise<Page>((resolve) => awaited.set(targetId, resolve));
}

let lastWindow: Promise<unknown> = Promise.resolve();

/** A window without tabs and address bar comes only from another start of the program, so they open one by one. */
function openVisibleWindow(browser: Browser): Promise<Page> {
  const window = lastWindow.then(async () => {
    await ready(browser);
    const page = await new Promise<Page>((resolve) => {
      awaitedWindow = resolve;
      browser.openAnotherWindow('data:text/html,');
    });
    awaitedWindow = undefined;
    return page;
  });
  lastWindow = window.catch(() => {});
  return window;
}

export async function openWindowPage(size: { width: number; height: number }): Promise<Page> {
  const browser = windowsBrowser();
  return browser.headless ? createPage(browser, size) : openVisibleWindow(browser);
}

export const openViewPage = (size: { width: number; height: number }, browserContextId?: string) =>
  createPage(viewsBrowser(), { ...size, browserContextId });

export const whenDestroyed = ({ targetId, browser }: Page, destroyed: () => void) =>
  open.set(targetId, { browser, destroyed });

export const closePage = ({ browser, targetId }: Page) =>
  browser.devtools.send('Target.closeTarget', { targetId }).then(
    () => {},
    () => {}, // it has closed by itself
  );
