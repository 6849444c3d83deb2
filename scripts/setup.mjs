// Brings a checkout to where it can run: packages, build, browser. Works before anything is installed.
import { spawnSync } from 'node:child_process';
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

export const root = join(dirname(fileURLToPath(import.meta.url)), '..');
process.chdir(root);

/** What draws the windows where Electron is not to be had, and the Chinese it draws. */
export const BROWSER = ['chromium', 'chromium-headless-shell', 'fonts-noto-cjk'];

const SOURCES = ['main', 'bridge', 'renderer', 'resources', 'electron-on-chromium', 'scripts'];
const CONFIGURATION = ['package.json', 'package-lock.json', 'electron.vite.config.ts', 'tsconfig.json'];

function run(command, args, options = {}) {
  // npm is a script that Windows only finds through its shell.
  const { status } = spawnSync(command, args, {
    stdio: 'inherit',
    shell: process.platform === 'win32',
    ...options,
  });
  return status === 0;
}

function must(command, args, failure) {
  if (run(command, args)) return;
  console.error(failure);
  process.exit(1);
}

const digest = (content) => createHash('sha256').update(content).digest('hex');
const said = (stamp) => (existsSync(stamp) ? readFileSync(stamp, 'utf8') : '');

/** Installs the packages of the lockfile when they are not the ones that are here. */
export function installPackages() {
  const stamp = 'node_modules/.installed';
  const wanted = digest(readFileSync('package-lock.json'));
  if (said(stamp) === wanted) return;
  console.log('正在安装依赖…');
  must('npm', ['ci', '--no-fund', '--no-audit'], '依赖安装失败：请检查网络后重试。');
  fetchElectron();
  writeFileSync(stamp, wanted);
}

/** Tried once an installation: where it fails, the system's Chromium draws the windows. */
function fetchElectron() {
  if (process.env.ELECTRON_SKIP_BINARY_DOWNLOAD === '1' || electronPath()) return;
  run(process.execPath, ['node_modules/electron/install.js'], {
    stdio: 'ignore',
    timeout: 300_000,
    shell: false,
  });
}

/** The Electron program, when it is here. */
export function electronPath() {
  const place = 'node_modules/electron';
  const program = said(join(place, 'path.txt'));
  const path = join(root, place, 'dist', program || '-');
  return existsSync(path) ? path : null;
}

function* filesIn(folder) {
  for (const entry of readdirSync(folder, { withFileTypes: true })) {
    const path = join(folder, entry.name);
    if (entry.isDirectory()) yield* filesIn(path);
    else if (!entry.name.endsWith('.test.ts')) yield path;
  }
}

/** Builds the application and the layer that can stand in for Electron, when a source has changed since. */
export function build() {
  const stamp = 'out/.built';
  const files = [...CONFIGURATION, ...SOURCES.filter(existsSync).flatMap((folder) => [...filesIn(folder)])];
  const wanted = digest(
    files.map((file) => `${file} ${statSync(file).mtimeMs} ${statSync(file).size}`).join('\n'),
  );
  if (said(stamp) === wanted) return;
  console.log('正在构建…');
  must('npx', ['electron-vite', 'build', '--logLevel', 'warn'], '构建失败。');
  must(process.execPath, ['electron-on-chromium/build.mjs'], '构建失败。');
  mkdirSync('out', { recursive: true });
  writeFileSync(stamp, wanted);
}

/** Installs Debian packages where this user may. Answers whether they are there afterwards. */
export function installSystemPackages(packages) {
  const missing = packages.filter((name) => !run('dpkg', ['-s', name], { stdio: 'ignore' }));
  if (!missing.length) return true;
  const asRoot = process.getuid?.() === 0 ? [] : ['sudo', '-n'];
  const apt = (...args) => {
    const [command, ...rest] = [...asRoot, 'apt-get', '-y', ...args];
    const env = { ...process.env, DEBIAN_FRONTEND: 'noninteractive' };
    return run(command, rest, { env, stdio: ['ignore', 'ignore', 'inherit'] });
  };
  console.log(`正在安装系统软件包：${missing.join(' ')}`);
  return (
    apt('install', '--no-install-recommends', ...missing) ||
    (apt('update') && apt('install', '--no-install-recommends', ...missing))
  );
}
