// Electron's program is no part of its package: it is downloaded, and not every Linux lets it run.
import { spawnSync } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { root } from './run.mjs';

const PACKAGE = join(root, 'node_modules', 'electron');
const DOWNLOAD_MINUTES = 5;
/** The check of the sandbox is among the first things that Electron does. */
const START_MILLISECONDS = 10_000;
const STOP_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP', 'SIGKILL'];

/** The Electron program, when it is here. */
export function electronPath() {
  const note = join(PACKAGE, 'path.txt');
  if (!existsSync(note)) return undefined;
  const path = join(PACKAGE, 'dist', readFileSync(note, 'utf8'));
  return existsSync(path) ? path : undefined;
}

function reasonOf({ error, stderr }) {
  if (error?.code === 'ETIMEDOUT') return `${DOWNLOAD_MINUTES} 分钟内没有下载完`;
  const message = error?.message ?? /^\w*Error\b.*/m.exec(stderr)?.[0] ?? '原因不明';
  return message.includes('fetch failed') ? '连不上下载服务器' : message;
}

/** Downloads Electron unless it is here or not wanted. Returns the reason when that fails. */
export function downloadElectron() {
  if (process.env.ELECTRON_SKIP_BINARY_DOWNLOAD === '1' || electronPath()) return undefined;
  console.log('正在下载 Electron，可能需要几分钟…');
  const outcome = spawnSync(process.execPath, [join(PACKAGE, 'install.js')], {
    encoding: 'utf8',
    timeout: DOWNLOAD_MINUTES * 60_000,
  });
  return outcome.status === 0 ? undefined : reasonOf(outcome);
}

/** Electron refuses to run as root with its sandbox. Everybody else keeps that protection. */
export const electronArguments = () => (process.getuid?.() === 0 ? [root, '--no-sandbox'] : [root]);

export const hasCrashedAtStart = ({ signal, milliseconds }) =>
  signal !== null && !STOP_SIGNALS.includes(signal) && milliseconds < START_MILLISECONDS;

export function adviceAfterCrash(electron, signal) {
  const crash = `Electron 一启动就退出了（${signal}）。`;
  if (process.platform !== 'linux' || process.getuid() === 0) return crash;
  const helper = `'${join(dirname(electron), 'chrome-sandbox').replaceAll("'", "'\\''")}'`;
  return `${crash}多半是它的沙箱程序缺少权限，可以这样修复：\n  sudo chown root ${helper} && sudo chmod 4755 ${helper}`;
}
