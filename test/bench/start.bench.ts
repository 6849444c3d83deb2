/*
 * Compares the start of the present build with that of an older commit, built in a temporary
 * folder, and counts the heavy libraries loaded at start. Each version keeps one profile through
 * its rounds, and the first round is left out of the medians. The starts take turns, so that a
 * slow spell of the machine meets both.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, mkdtempSync, rmSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { openApp } from '../app';
import { heavyCodeInMainProcess, heavyCodeInWindow, notingImports } from '../heavy-code';
import { figure, ms } from './figure';
import { median } from './median';

export const name = '启动';

/** The console with its first pages: the start must not grow with those that came later. */
const BASELINE = '5fe6d19';
const ROUNDS = 11;

function buildBaseline(root: string): void {
  mkdirSync(root);
  // The archive is held in memory as one buffer; the default limit of execFileSync would stop a
  // large one.
  const sources = execFileSync('git', ['archive', BASELINE], { maxBuffer: Infinity });
  execFileSync('tar', ['-x'], { cwd: root, input: sources });
  // The baseline borrows the installed packages, so it is built with today's dependencies and its
  // own sources.
  symlinkSync(resolve('node_modules'), join(root, 'node_modules'));
  const env = { ...process.env, NODE_ENV: 'production' };
  execFileSync('npx', ['electron-vite', 'build', '--logLevel', 'error'], { cwd: root, env });
  execFileSync(process.execPath, ['electron-on-chromium/build.mjs'], { cwd: root, env });
}

async function startTime(root: string, profile: string): Promise<number> {
  mkdirSync(profile, { recursive: true });
  const began = performance.now();
  const app = await openApp({ root, profile, frameOnly: true });
  await app.page.getByText('数据概览').first().waitFor();
  const time = performance.now() - began;
  // Closing stays outside the measured time but must end before the next start takes the same
  // profile.
  await app.close();
  return time;
}

async function heavyCode(importsFile: string): Promise<string[]> {
  const app = await openApp({ env: notingImports(importsFile) });
  const loaded = [...(await heavyCodeInWindow(app.page)), ...heavyCodeInMainProcess(importsFile)];
  await app.close();
  return loaded;
}

export async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-bench-'));
  const baseline = join(folder, 'baseline');
  buildBaseline(baseline);
  const [own, former]: [number[], number[]] = [[], []];
  // Twelve rounds, 0 to 11; the slice drops the first and leaves eleven, an odd number with one
  // middle value.
  for (let round = 0; round <= ROUNDS; round++) {
    own.push(await startTime('.', join(folder, 'profile')));
    former.push(await startTime(baseline, join(folder, 'baseline-profile')));
  }
  // A first start creates the keys.
  const [now, then] = [median(own.slice(1)), median(former.slice(1))];
  const loaded = await heavyCode(join(folder, 'imports'));
  rmSync(folder, { recursive: true });
  return {
    '第二次启动到主窗口可用（中位数）': ms(now, { atMost: 2000 }),
    [`与 ${BASELINE} 之比`]: figure(now / then, '', { atMost: 1.15 }),
    [['启动时加载的大型库', ...loaded].join(' ')]: figure(loaded.length, '个', { atMost: 0 }),
  };
}
