// Electron's program is no part of its package: it is downloaded, and not every Linux lets it run.
import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { root } from './run.mjs';

const PACKAGE = join(root, 'node_modules', 'electron');
/** The check of the sandbox is among the first things that Electron does. */
const START_MILLISECONDS = 10_000;
export const QUIT_SIGNALS = ['SIGINT', 'SIGTERM', 'SIGHUP'];
const STOP_SIGNALS = [...QUIT_SIGNALS, 'SIGKILL'];

/** The Electron program, when it is here. */
export function electronPath() {
  const note = join(PACKAGE, 'path.txt');
  if (!existsSync(note)) return undefined;
  const path = join(PACKAGE, 'dist', readFileSync(note, 'utf8'));
  return existsSync(path) ? path : undefined;
}

/** The installer's environment. It leaves out proxies unless told, and puts a mirror and a path together as they are. */
function installerEnvironment(folder) {
  const env = { ...process.env, ELECTRON_GET_USE_PROXY: '1', TMPDIR: folder, TMP: folder, TEMP: folder };
  for (const name of Object.keys(env))
    if (/electron_mirror$/i.test(name)) env[name] = env[name].replace(/[^/]$/, '$&/');
  return env;
}

const REASONS = {
  'fetch failed': '连不上下载服务器',
  'Response code 404': '下载服务器上没有这个版本',
  terminated: '下载中断',
  'did not match expected checksum': '下载到的文件有误',
  ENOSPC: '磁盘空间不足',
};

function reasonIn(file) {
  const message = existsSync(file) && /^\w*Error\b.*/m.exec(readFileSync(file, 'utf8'))?.[0];
  if (!message) return '原因不明';
  const known = Object.keys(REASONS).find((part) => message.includes(part));
  return known ? REASONS[known] : message.replace(/^Error: /, '');
}

/** On Windows a virus scanner may hold a fresh file for a moment. */
const remove = (folder) => rmSync(folder, { recursive: true, force: true, maxRetries: 5 });

/** Downloads Electron unless it is here or not wanted. Returns the reason when that fails. */
export async function downloadElectron() {
  if (process.env.ELECTRON_SKIP_BINARY_DOWNLOAD === '1' || electronPath()) return undefined;
  console.log('正在下载 Electron，可能需要几分钟…');
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-electron-'));
  const failure = join(folder, 'failure');
  const installer = spawn(process.execPath, ['scripts/install-electron.mjs', failure], {
    // Its progress needs the terminal.
    stdio: 'inherit',
    env: installerEnvironment(folder),
  });
  let isStopped = false;
  const stop = () => {
    isStopped = true;
    installer.kill();
  };
  for (const signal of QUIT_SIGNALS) process.on(signal, stop);
  const [code] = await once(installer, 'exit');
  for (const signal of QUIT_SIGNALS) process.off(signal, stop);
  const reason = code === 0 ? undefined : reasonIn(failure);
  // The progress stays where it stopped, in the middle of a line.
  if (reason && process.stderr.isTTY) process.stderr.write('\r\x1b[K');
  remove(folder);
  if (!electronPath()) remove(join(PACKAGE, 'dist'));
  if (isStopped) process.exit(1);
  return reason;
}

/** Electron refuses to run as root with its sandbox. Everybody else keeps that protection. */
export const electronArguments = () => (process.getuid?.() === 0 ? [root, '--no-sandbox'] : [root]);

/** With this code the system's loader ends a program whose libraries are not all there. */
const LIBRARY_MISSING = 127;

export const hasCrashedAtStart = ({ code, signal, milliseconds }) =>
  milliseconds < START_MILLISECONDS &&
  (code === LIBRARY_MISSING || (signal !== null && !STOP_SIGNALS.includes(signal)));

/** The loader stops at the first one; asked like this, it runs nothing and lists all. */
function missingLibraries(program) {
  const env = { ...process.env, LD_TRACE_LOADED_OBJECTS: '1' };
  const { stdout } = spawnSync(program, { encoding: 'utf8', env });
  return [...(stdout ?? '').matchAll(/(\S+) => not found/g)].map(([, name]) => name);
}

export function adviceAfterCrash(electron, { code, signal }) {
  const crash = `Electron 一启动就退出了（${signal ?? code}）。`;
  const missing = code === LIBRARY_MISSING ? missingLibraries(electron) : [];
  if (missing.length) return `${crash}系统里缺少它要用的库，请安装：${missing.join(' ')}`;
  if (!signal || process.platform !== 'linux' || process.getuid() === 0) return crash;
  const helper = `'${join(dirname(electron), 'chrome-sandbox').replaceAll("'", "'\\''")}'`;
  return `${crash}多半是它的沙箱程序缺少权限，可以这样修复：\n  sudo chown root ${helper} && sudo chmod 4755 ${helper}`;
}
