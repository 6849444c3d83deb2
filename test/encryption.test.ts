/*
 * Builds a small program with Vite, a stub in place of Electron, and runs it again and again,
 * killing it at a later moment each time. All runs share one user data folder, so each starts from
 * what the killed one before it left on disk.
 */
import { spawnSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { afterAll, beforeAll, expect, test } from 'vitest';

const here = (path: string) => fileURLToPath(new URL(path, import.meta.url));
// Beside the packages, so that it finds them.
const folder = mkdtempSync(here('../node_modules/.switch-encryption-'));

const SHELL = `
  export const app = { getPath: () => process.env.USER_DATA };
  export const ipcMain = {};
  export const BrowserWindow = { getAllWindows: () => [] };
`;

beforeAll(() =>
  build({
    configFile: false,
    logLevel: 'error',
    resolve: { alias: { '@bridge': here('../bridge') } },
    plugins: [
      {
        name: 'shell',
        enforce: 'pre',
        // By Rollup's convention the null character marks a module without a file, which other
        // plugins then leave alone.
        resolveId: (id) => (id === 'electron' ? '\0shell' : null),
        load: (id) => (id === '\0shell' ? SHELL : null),
      },
    ],
    build: { ssr: here('switch-encryption.ts'), outDir: folder },
  }),
);
afterAll(() => rmSync(folder, { recursive: true }));

const userData = mkdtempSync(join(tmpdir(), 'kivoran-'));
afterAll(() => rmSync(userData, { recursive: true }));

/** Starts the program: what it says of its secrets, and whether it lived to the end of the change. */
function start(change = '', diesAt = 0) {
  const { stdout, signal } = spawnSync(process.execPath, [join(folder, 'switch-encryption.js')], {
    env: { ...process.env, USER_DATA: userData, CHANGE: change, DIES_AT: String(diesAt) },
    stdio: ['ignore', 'pipe', 'inherit'],
    encoding: 'utf8',
  });
  return { said: stdout.trim(), killed: signal === 'SIGKILL' };
}

// The second case starts from the state in which the first ends, so the rows cannot be swapped.
test.each([
  ['enable', 'off', 'on'],
  ['password', 'on', 'off'],
])('killed at any moment of "%s", it finds all its secrets at the next start', (change, before, after) => {
  const readable = (state: string) => `${state}, 300 of 300 readable`;
  let moment = 0;
  let run;
  do {
    // Each round dies one moment later than the last. The loop ends when a run survives, or when
    // its report no longer matches the state before the change; the check below then decides
    // whether the secrets are still readable.
    run = start(change, ++moment);
  } while (run.killed && run.said === readable(before));
  // Guards against a loop that stopped at once and so tested hardly any moment.
  expect(moment).toBeGreaterThan(3);
  // The last moments come after the change.
  expect(start().said).toBe(readable(after));
});
