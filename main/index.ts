import { setDefaultAutoSelectFamilyAttemptTimeout } from 'node:net';
import { fileURLToPath } from 'node:url';
import { app, BrowserWindow, powerMonitor, session } from 'electron';
import { governEmbeddedPages, prepareBrowserSession } from './browser/embedded-pages';
import { ensureCA, startClientCertWatcher } from './certificate/authority';
import { prepareKeyPair } from './certificate/key-pair';
import { database } from './core/database';
import { logUncaughtFailures } from './core/failures';
import { makeProfilePrivate } from './core/files';
import { messageOf } from './core/ipc';
import { logger } from './core/logger';
import { migrate } from './core/migrate';
import { keepFailedRequestsOutOfTerminal } from './core/terminal';
import { trustSystemRoots } from './core/trusted-roots';
import { registerFamilies } from './families';
import { createWindow, getMainWindow } from './main-window';
import { maybeBootstrapPanelLogin } from './panel/browser-login';
import { relaylineManager } from './relayline/manager';
import { isOnlyInstance } from './single-instance';
import { closeAllSshTerminals } from './ssh/terminal-sessions';
import { startSync } from './sync/modes';
import { closeIdleConnections } from './transport/exchange';
import { followQuits } from './window/close-question';
import { bringToFront } from './window/focus';
import { setMenuBar } from './window/menu-bar';
import { grantOnly, isGrantedToWindows } from './window/permissions';
import { registerWindowIpc } from './window/requests';

/** A service that does not come up is logged; the window opens all the same, so that the operator can see why. */
async function attempt(failure: string, step: () => unknown): Promise<void> {
  try {
    await step();
  } catch (error) {
    logger.error(failure, messageOf(error));
  }
}

let hasStarted = false;

async function start(): Promise<void> {
  app.setAppUserModelId('org.kivoran.console');
  setMenuBar();
  followQuits();
  app.dock?.setIcon(fileURLToPath(new URL('../../resources/icon.png', import.meta.url)));
  keepFailedRequestsOutOfTerminal();
  registerWindowIpc();
  governEmbeddedPages({ onLoaded: maybeBootstrapPanelLogin });
  prepareBrowserSession();
  logger.init();
  logUncaughtFailures();
  grantOnly(session.defaultSession, isGrantedToWindows);
  await attempt('数据目录权限设置失败', makeProfilePrivate);
  await attempt('数据库初始化失败', () => database.init());
  await attempt('数据迁移失败', () => migrate.run());
  // Keys take seconds. Who needs a certificate waits for it; the window does not.
  void attempt('证书初始化失败', () => ensureCA());
  await attempt('证书检测启动失败', startClientCertWatcher);
  registerFamilies();
  startSync();
  powerMonitor.on('resume', closeIdleConnections);
  createWindow();
  hasStarted = true;
  // The system may take minutes to list its authorities.
  void attempt('系统根证书读取失败', trustSystemRoots);
  app.on('activate', () => {
    if (!BrowserWindow.getAllWindows().length) createWindow();
  });
}

// By default an address of a host that has several is given up after a quarter of a second: too soon for a far server.
setDefaultAutoSelectFamilyAttemptTimeout(1500);

function showWindow(): void {
  const window = getMainWindow() ?? BrowserWindow.getAllWindows()[0];
  if (window) bringToFront(window);
  // On macOS the program outlives its windows.
  else if (hasStarted) createWindow();
}

async function startOnce(): Promise<void> {
  if (!app.requestSingleInstanceLock() || !(await isOnlyInstance(showWindow))) {
    console.warn('控制台已在运行，请使用它的窗口。看不到窗口时，请先结束它，再重新启动。');
    return app.quit();
  }
  app.on('second-instance', showWindow);
  prepareKeyPair();
  await app.whenReady();
  await start();
}
void startOnce();

app.on('window-all-closed', () => {
  if (process.platform !== 'darwin') app.quit();
});
app.on('will-quit', (event) => {
  if (!relaylineManager.list().length) return database.close();
  event.preventDefault();
  void relaylineManager.stopAll().finally(() => {
    database.close();
    // A quit that is asked for before the held one has returned is ignored.
    setImmediate(() => app.quit());
  });
});
app.on('will-quit', closeAllSshTerminals);
