import { spawn, type ChildProcess } from 'node:child_process';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { Readable, Writable } from 'node:stream';
import { chromiumPath, isHeadlessShell } from '../chromium.mjs';
import { commandLine, isHeadless, switchesForChromium } from '../commandLine';
import { applicationPackage, getPath } from '../main/paths';
import { once } from '../once';
import { connectDevTools, type DevToolsConnection } from './devtools';
import { guard, release, temporaryFolder } from './guardian';

export interface Browser {
  devtools: DevToolsConnection;
  headless: boolean;
  ended: Promise<void>;
  /** Starts the program again, which asks the running browser for another window. */
  openAnotherWindow(url: string): void;
  close(): Promise<void>;
}

const FLAGS = [
  '--no-first-run',
  '--no-default-browser-check',
  '--disable-background-networking',
  '--disable-component-update',
  '--disable-default-apps',
  '--disable-domain-reliability',
  '--disable-sync',
  '--disable-breakpad',
  '--metrics-recording-only',
  '--no-pings',
  '--password-store=basic',
  '--use-mock-keychain',
  '--disable-background-timer-throttling',
  '--disable-renderer-backgrounding',
  '--disable-backgrounding-occluded-windows',
  '--screen-info={1920x1080}',
  // Pages are loaded from files, as Electron loads them; without this their modules and style sheets are refused.
  '--allow-file-access-from-files',
  // No bar that warns of --no-sandbox.
  '--test-type',
  // The first two would keep pages from the line to the main process, which is a loopback socket.
  '--disable-features=LocalNetworkAccessChecks,LocalNetworkAccessChecksWebSockets,Translate,MediaRouter,' +
    'OptimizationHints,CalculateNativeWinOcclusion,AutofillServerCommunication,CertificateTransparencyComponentUpdater',
];

const isRoot = process.getuid?.() === 0;

function flagsFor(program: string, profile: string, headless: boolean) {
  const flags = [`--user-data-dir=${profile}`, '--remote-debugging-pipe', ...FLAGS, ...switchesForChromium()];
  // The desktop groups windows by their class, which would be that of the operator's own Chromium.
  flags.push(`--class=${applicationPackage.name}`);
  if (isRoot) flags.push('--no-sandbox');
  if (!isHeadlessShell(program)) flags.push('--no-startup-window');
  if (headless && !isHeadlessShell(program)) flags.push('--headless=new');
  if (!headless && !process.env.DISPLAY && process.env.WAYLAND_DISPLAY)
    flags.push('--ozone-platform=wayland');
  return flags;
}

function startBrowser(profile: string, headless: boolean, debuggingPort: string): Browser {
  const program = chromiumPath({ headless });
  if (!program) throw new Error('No Chromium is installed (CHROMIUM_PATH may name one).');
  mkdirSync(profile, { recursive: true });
  const flags = flagsFor(program, profile, headless);
  if (debuggingPort) flags.push(`--remote-debugging-port=${debuggingPort}`);
  const browser = spawn(program, flags, {
    stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    detached: true, // a Ctrl+C in the terminal is for the application, which still has to close its windows
  });
  browser.on('error', (error) => console.error(`Chromium could not be started: ${error.message}`));
  if (browser.pid) guard(browser.pid);
  const ended = new Promise<void>((resolve) => browser.once('close', () => resolve()));
  void ended.then(() => browser.pid && release(browser.pid));
  listen(browser);

  const devtools = connectDevTools(browser.stdio[3] as Writable, browser.stdio[4] as Readable);
  return {
    devtools,
    headless,
    ended,
    openAnotherWindow(url) {
      const again = [
        `--user-data-dir=${profile}`,
        '--test-type',
        `--app=${url}`,
        ...(isRoot ? ['--no-sandbox'] : []),
      ];
      spawn(program, again, { stdio: 'ignore', detached: true }).on('error', () => {});
    },
    async close() {
      devtools.send('Browser.close').catch(() => {});
      const patience = new Promise((resolve) => setTimeout(resolve, 3000).unref());
      await Promise.race([ended, patience]);
    },
  };
}

/** Chromium writes much that concerns nobody; tests read the port for DevTools from what is passed on. */
function listen(browser: ChildProcess) {
  let lastWords = '';
  browser.stderr!.on('data', (text: Buffer) => {
    lastWords = (lastWords + text.toString()).slice(-2000);
    const address = /^DevTools listening on .+$/m.exec(text.toString())?.[0];
    if (address) process.stderr.write(`${address}\n`);
  });
  browser.once('close', (code) => {
    if (!code) return;
    console.error(`Chromium has ended with code ${code}:\n${lastWords}`);
    process.exitCode = 1;
  });
}

const debuggingPort = commandLine.getSwitchValue('remote-debugging-port');
const started: Browser[] = [];

function keep(browser: Browser) {
  started.push(browser);
  return browser;
}

/** The browser that shows the application's windows. */
export const windowsBrowser = once(() =>
  keep(startBrowser(join(getPath('userData'), 'chromium'), isHeadless, debuggingPort)),
);

/** The hidden pages of a browser with visible windows draw nothing, so web views then live in one without. */
export const viewsBrowser = once(() =>
  isHeadless
    ? windowsBrowser()
    : keep(startBrowser(join(temporaryFolder(), 'views'), true, debuggingPort && '0')),
);

export const closeBrowsers = () => Promise.all(started.map((browser) => browser.close()));
