// Brings a checkout to where it can run: packages, build, browser. Works before anything is installed.
import { createHash } from 'node:crypto';
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { fail, run, runNpm, runTool } from './run.mjs';

/** What draws the windows where Electron is not to be had, and the Chinese it draws. */
export const BROWSER = ['chromium', 'chromium-headless-shell', 'fonts-noto-cjk'];

const SOURCES = ['main', 'bridge', 'renderer', 'resources', 'electron-on-chromium', 'scripts'];
const CONFIGURATION = ['package.json', 'package-lock.json', 'electron.vite.config.ts', 'tsconfig.json'];

/** For a test that starts the console by its script: nothing may be replaced under the tests that run beside it. */
const isLeftAsItIs = process.env.KIVORAN_SKIP_SETUP === '1';

const digest = (content) => createHash('sha256').update(content).digest('hex');
const readStamp = (stamp) => (existsSync(stamp) ? readFileSync(stamp, 'utf8') : '');

/** Installs the packages of the lockfile when they are not the ones that are here. */
export function installPackages() {
  const stamp = 'node_modules/.installed';
  const wanted = digest(readFileSync('package-lock.json'));
  if (isLeftAsItIs || readStamp(stamp) === wanted) return;
  console.log('正在安装依赖…');
  // Dozens of packages ask for a newer Node than they need, each in a warning of five lines.
  if (!runNpm('ci --no-fund --no-audit --loglevel=error')) fail('依赖安装失败：请检查网络后重试。');
  writeFileSync(stamp, wanted);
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
  if (isLeftAsItIs || readStamp(stamp) === wanted) return;
  console.log('正在构建…');
  if (!runTool('electron-vite', ['build', '--logLevel', 'warn'])) fail('构建失败。');
  if (!run(process.execPath, ['electron-on-chromium/build.mjs'])) fail('构建失败。');
  mkdirSync('out', { recursive: true });
  writeFileSync(stamp, wanted);
}

const succeeds = (program, ...args) => run(program, args, { stdio: 'ignore' });

/** Installs Debian packages where there is apt and this user may. Returns whether they are there afterwards. */
export function installSystemPackages(packages) {
  if (process.platform !== 'linux' || !succeeds('apt-get', '--version')) return false;
  const missing = packages.filter((name) => !succeeds('dpkg', '-s', name));
  if (!missing.length) return true;
  const isRoot = process.getuid() === 0;
  if (!isRoot && !succeeds('sudo', '-n', 'apt-get', '--version')) return false;
  const asRoot = isRoot ? [] : ['sudo', '-n'];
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
