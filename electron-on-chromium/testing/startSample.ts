/*
 * Runs the sample application as a child process and gives a test two ways to steer it. Playwright
 * connects to the DevTools address that the process prints, and `run` sends functions through the
 * page's bridge to the main process. They travel as source text, so they see their arguments but
 * no variables of the test. A temporary profile holds the user data and the answers for dialogs.
 * `buildLayer` comes first, since the process loads the built layer; `stop` ends the process and
 * removes the profile.
 */
import { execFileSync, spawn } from 'node:child_process';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { fileURLToPath } from 'node:url';
import { chromium, type Page } from 'playwright-core';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
type Electron = typeof import('electron');

export const buildLayer = () => execFileSync(process.execPath, [here('../build.mjs')]);

function startProcess(profile: string) {
  // Variables that are undefined are left out of the child's environment, so it finds no display
  // even where the tests run on a desktop.
  const withoutDisplay = { DISPLAY: undefined, WAYLAND_DISPLAY: undefined };
  const started = spawn(
    process.execPath,
    [
      '--import',
      here('../register.mjs'),
      here('sample.mjs'),
      `--user-data-dir=${profile}`,
      '--remote-debugging-port=0',
    ],
    {
      env: { ...process.env, ...withoutDisplay, SHELL_DIALOG_ANSWERS: join(profile, 'answers') },
      stdio: ['ignore', 'pipe', 'pipe'],
    },
  );
  const lines: string[] = [];
  createInterface(started.stdout).on('line', (line) => lines.push(line));
  const errorLines: string[] = [];
  const errors = createInterface(started.stderr).on('line', (line) => errorLines.push(line));
  // Listens from the start, so an exit before `stop` is not missed. The value is null when a
  // signal ended the process.
  const ended = new Promise<number | null>((resolve) => started.once('exit', resolve));
  return { started, lines, errors, errorLines, ended };
}

/** Starts the sample application without a display and connects to its window. */
export async function startSample() {
  const profile = mkdtempSync(join(tmpdir(), 'electron-on-chromium-'));
  const { started, lines, errors, errorLines, ended } = startProcess(profile);
  // With port 0 a free port is chosen at the start, so the address is known only from this line of
  // the error output.
  const address = await new Promise<string>((resolve) => {
    errors.on('line', (line) => {
      const found = /^DevTools listening on (\S+)/.exec(line)?.[1];
      if (found) resolve(found);
    });
  });
  const browser = await chromium.connectOverCDP(address, { isLocal: true, noDefaults: true });
  const pages = () => browser.contexts().flatMap((context) => context.pages());
  // Looks again every 10 ms until the page exists and has no limit of its own; the time limit of
  // the test ends a vain wait.
  async function pageAt(url: string | RegExp): Promise<Page> {
    const found = pages().find((page) =>
      typeof url === 'string' ? page.url() === url : url.test(page.url()),
    );
    if (found) return found;
    await new Promise((resolve) => setTimeout(resolve, 10));
    return pageAt(url);
  }
  const page = await pageAt(/sample\.html/);
  await page.waitForLoadState();

  return {
    page,
    pageAt,
    profile,
    process: started,
    lines,
    errorLines,
    ended,
    /** Runs a function in the main process, whose answer comes back over the bridge. */
    run: <Result, Args extends unknown[]>(
      action: (electron: Electron, ...args: Args) => Result,
      ...args: Args
    ): Promise<Awaited<Result>> =>
      page.evaluate(
        ([code, values]) => Reflect.get(window, 'api').invoke('run', code, ...(values as unknown[])),
        [String(action), args] as const,
      ),
    // One line for each dialog, in order. A new call replaces the whole file.
    answerDialogs: (...answers: string[]) =>
      writeFileSync(join(profile, 'answers'), answers.join('\n') + '\n'),
    async stop() {
      started.kill();
      // The profile may go only after the process has ended, as it could still write there.
      await ended;
      await browser.close();
      rmSync(profile, { recursive: true, force: true });
    },
  };
}

export type Sample = Awaited<ReturnType<typeof startSample>>;
