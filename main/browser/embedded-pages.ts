/*
 * Sets the rules for the outside pages shown in the built-in browser. prepareBrowserSession equips
 * their common session with permissions, certificate trust and downloads; governEmbeddedPages
 * waits for each webview to be created and hangs its listeners on it. From then on things flow one
 * way: events of a page or a download are turned into messages for the browser window. That window
 * is looked up anew each time, as it may not be there.
 */
import { app, dialog, Menu, session, type WebContents } from 'electron';
import { browser } from '@bridge/window';
import { tell } from '../core/ipc';
import { logger } from '../core/logger';
import { isHttpUrl, openWithSystemBrowser, startOf } from '../window/links';
import { grantOnly } from '../window/permissions';
import { attachBrowserDownloads, onDownloadsChanged } from './downloads';
import { initPanelCertTrust } from './panel-certificates';
import { rememberOpened, takePress, watchPresses } from './presses';
import { getBrowserWindow, openPopup } from './window';

/**
 * Whatever is not named here is refused to the pages.
 */
const GRANTED_PERMISSIONS = ['fullscreen', 'clipboard-sanitized-write'];

/** The session in which every embedded page lives. It is held in memory and ends with the program. */
export const getBrowserSession = () => session.fromPartition('browser');

export function prepareBrowserSession(): void {
  const browserSession = getBrowserSession();
  grantOnly(browserSession, (permission) => GRANTED_PERMISSIONS.includes(permission));
  initPanelCertTrust(browserSession);
  attachBrowserDownloads(browserSession, {
    onRefused: () => tell(getBrowserWindow()?.webContents, browser.browserOnDownloadRefused),
  });
  // The subscription is never ended: it lasts as long as the session, and the window may come and
  // go meanwhile.
  onDownloadsChanged((downloads) =>
    tell(getBrowserWindow()?.webContents, browser.browserOnDownloadState, downloads),
  );
}

/** Outside pages may go anywhere on the web, and nowhere else. */
export function governEmbeddedPages({ onLoaded }: { onLoaded: (page: WebContents) => unknown }): void {
  // Pages that exist already are not announced, so this must be in place before the first webview
  // is created.
  app.on('web-contents-created', (_event, page) => {
    // The program's own windows are announced here as well and must not come under these rules.
    if (page.getType() !== 'webview') return;
    keepToTheWeb(page);
    reportTabState(page);
    offerPageMenu(page);
    askBeforeLosingChanges(page);
    page.on('did-finish-load', () => onLoaded(page));
    if (process.env.ELECTRON_RENDERER_URL) toggleToolsWithF12(page);
  });
}

function keepToTheWeb(page: WebContents): void {
  watchPresses(page);
  page.setWindowOpenHandler(({ url }) => {
    // Comes before the popup is opened: the address may turn out to be a file, and its download is
    // then judged by what was remembered here. The press is used up even if it does not.
    rememberOpened(url, takePress(page));
    openPopup(url);
    // The platform must not open a window of its own, since openPopup has taken care of the
    // address.
    return { action: 'deny' };
  });
  // Covers links and scripts of the page; the platform does not raise this event for an address
  // that the program loads itself.
  page.on('will-navigate', (event) => {
    if (isHttpUrl(event.url)) return;
    event.preventDefault();
    logger.warning('内置浏览器', `webview 导航已拦截非白名单协议 URL: ${startOf(event.url)}`);
  });
}

function reportTabState(page: WebContents): void {
  // Sends the full state on every occasion, so the window can replace what it had and need not
  // know which event came.
  const report = () =>
    tell(getBrowserWindow()?.webContents, browser.browserOnTabState, {
      wcId: page.id,
      url: page.getURL(),
      title: page.getTitle(),
      loading: page.isLoading(),
      canGoBack: page.navigationHistory.canGoBack(),
      canGoForward: page.navigationHistory.canGoForward(),
    });
  page.on('dom-ready', report);
  page.on('did-navigate', report);
  // Moves within a page, such as a changed hash, alter the address and the history without loading
  // anything.
  page.on('did-navigate-in-page', report);
  page.on('page-title-updated', report);
  page.on('did-start-loading', report);
  page.on('did-stop-loading', report);
}

function offerPageMenu(page: WebContents): void {
  page.on('context-menu', (_event, { linkURL, editFlags }) => {
    const history = page.navigationHistory;
    // On a link the entry opens the link, elsewhere the page itself. It is greyed out for anything
    // that is not a web address.
    const target = linkURL || page.getURL();
    // Built afresh at each click, because what can be copied and where one can go back to depends
    // on the moment.
    Menu.buildFromTemplate([
      { label: '后退', enabled: history.canGoBack(), click: () => history.goBack() },
      { label: '前进', enabled: history.canGoForward(), click: () => history.goForward() },
      { label: '刷新', click: () => page.reload() },
      { type: 'separator' },
      {
        label: '用系统浏览器打开',
        enabled: isHttpUrl(target),
        click: () => openWithSystemBrowser(target),
      },
      { type: 'separator' },
      { label: '复制', enabled: editFlags.canCopy, click: () => page.copy() },
      { label: '剪切', enabled: editFlags.canCut, click: () => page.cut() },
      { label: '粘贴', enabled: editFlags.canPaste, click: () => page.paste() },
    ]).popup();
  });
}

/** Without an answer the page would stay, whatever was pressed. The event waits for no promise. */
function askBeforeLosingChanges(page: WebContents): void {
  page.on('will-prevent-unload', (event) => {
    const window = getBrowserWindow();
    // Without a window there is nobody to ask, and the page stays.
    if (!window) return;
    const answer = dialog.showMessageBoxSync(window, {
      type: 'question',
      message: '要离开此页面吗？',
      detail: '您所做的更改可能不会保存。',
      buttons: ['离开', '留在此页'],
      cancelId: 1,
    });
    // Preventing this event overrides the page's objection and lets it be left. Any other answer
    // does nothing, and closing the box counts as staying through cancelId.
    if (answer === 0) event.preventDefault();
  });
}

function toggleToolsWithF12(page: WebContents): void {
  page.on('before-input-event', (_event, { type, key }) => {
    // Reacting to the release of the key as well would close the tools again at once.
    if (type === 'keyDown' && key === 'F12') page.toggleDevTools();
  });
}
