import { appendFileSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Browser, Page } from 'playwright-core';
import type { Api } from '@bridge/api';
import type { LogEntry } from '@bridge/logger';
import { controlsOf } from './controls';
import { launch } from './launch.mjs';

declare global {
  /** For functions that a page evaluates. */
  const api: Api;
}

export interface OpenAppOptions {
  /** A folder that stays, for a second start on the same data; by default a new one that goes with the application. */
  profile?: string;
  /** Addresses that differ from the defaults. */
  settings?: Record<string, string>;
  env?: NodeJS.ProcessEnv;
  /** Another checkout that has been built. */
  root?: string;
  /** Does not wait for the first page. */
  frameOnly?: boolean;
}

/** A bench measures the console as its operator has it: with keys of full length and moving stars. */
const isBench = Boolean(process.env.BENCH);

/**
 * A click is lost when its target moves, or something slides over it, between press and release. And a toast that
 * arrives under the resting pointer never leaves.
 */
const STEADY_TARGETS = `
  .el-message { pointer-events: none }
  .el-drawer { transform: none !important }
  .el-overlay-dialog, .el-overlay-message-box { animation: none !important }
  .el-collapse-item__wrap { transition: none !important }`;

/** Without a GPU the moving stars take processor time from the tests beside it. */
const NO_STARS = '.sky > canvas { display: none }';

/** The main window of a console that has just started, and the way to its others. */
export async function windowsOf(browser: Browser, { frameOnly }: Pick<OpenAppOptions, 'frameOnly'> = {}) {
  /** The first page whose address fits, now or soon. */
  async function window(fits: RegExp, patience = 15_000): Promise<Page> {
    const until = Date.now() + patience;
    for (;;) {
      const pages = browser.contexts().flatMap((context) => context.pages());
      const found = pages.find((page) => fits.test(page.url()));
      if (found) return found;
      if (Date.now() > until)
        throw new Error(`No window with ${fits}: ${pages.map((page) => page.url()).join(' ')}`);
      await pause(50);
    }
  }

  const page = await window(/index\.html(\?[^#]*)?(#\/dashboard.*)?$/);
  // New keys take their time beside other tests.
  page.setDefaultTimeout(30_000);
  // The frame stands before its first page, whose arrival would undo an address that a test had set meanwhile.
  await page
    .locator(frameOnly ? '#app > *' : 'main > *')
    .first()
    .waitFor({ state: 'attached' });
  await page.addStyleTag({ content: STEADY_TARGETS });
  if (!isBench) await page.addStyleTag({ content: NO_STARS });

  return { page, ...controlsOf(page), window };
}

export type Windows = Awaited<ReturnType<typeof windowsOf>>;
export type App = Awaited<ReturnType<typeof openApp>>;

/** Starts the built console with a profile of its own; `page` is its main window. */
export async function openApp(options: OpenAppOptions = {}) {
  const { root = '.' } = options;
  const profile = options.profile ?? mkdtempSync(join(tmpdir(), 'kivoran-'));
  const dialogAnswers = join(profile, 'dialog-answers');
  const settingsFile = join(profile, 'settings.json');
  writeFileSync(dialogAnswers, '');
  writeFileSync(join(profile, 'user-dirs.dirs'), `XDG_DOWNLOAD_DIR="${join(profile, 'downloads')}"\n`);
  writeFileSync(settingsFile, JSON.stringify(options.settings ?? {}));

  const { child, exited, browser, endpoint } = await launch(
    process.execPath,
    [
      '--import',
      './test/end-with-parent.mjs',
      ...(isBench ? [] : ['--import', './test/shorten-keys.mjs']),
      '--import',
      resolve(root, 'electron-on-chromium/register.mjs'),
      resolve(root, 'out/main/index.js'),
    ],
    {
      DISPLAY: '',
      WAYLAND_DISPLAY: '',
      XDG_CONFIG_HOME: profile,
      SHELL_DIALOG_ANSWERS: dialogAnswers,
      KIVORAN_SETTINGS: settingsFile,
      ...options.env,
    },
  );
  const data = join(profile, 'kivoran', 'data');

  const windows = await windowsOf(browser, options);

  return {
    ...windows,
    profile,
    /** userData/data */
    data,
    child,
    exited,
    /** The address of DevTools. */
    endpoint,
    /** The next file dialogs choose these paths; an empty text cancels, tabs separate several. */
    answerDialogs: (...answers: string[]) =>
      appendFileSync(dialogAnswers, answers.map((line) => `${line}\n`).join('')),
    /** What the console has written to its log. */
    log: (): LogEntry[] =>
      readdirSync(join(data, 'log')).flatMap((name) =>
        readFileSync(join(data, 'log', name), 'utf8')
          .split('\n')
          .filter(Boolean)
          .map((line) => JSON.parse(line) as LogEntry),
      ),
    /** Quits as an operator's session end does. */
    async close(): Promise<number | null> {
      child.kill('SIGTERM');
      const code = await exited;
      await browser.close().catch(() => {});
      if (!options.profile) rmSync(profile, { recursive: true, force: true });
      return code;
    },
  };
}
