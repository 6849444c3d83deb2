import { spawn, spawnSync } from 'node:child_process';
import { once } from 'node:events';
import { cpSync, existsSync, mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';

let checkout: string;

function write(path: string, content: string) {
  mkdirSync(dirname(join(checkout, path)), { recursive: true });
  writeFileSync(join(checkout, path), content, { mode: 0o755 });
}
const writeProgram = (path: string, commands: string) => write(path, `#!/bin/sh\n${commands}\n`);

function installElectron(commands: string) {
  write('node_modules/electron/path.txt', 'electron');
  writeProgram('node_modules/electron/dist/electron', commands);
}

// The real scripts, in a checkout whose tools and programs only say that they ran.
beforeEach(() => {
  checkout = mkdtempSync(join(tmpdir(), 'kivoran checkout '));
  for (const path of ['scripts', 'electron-on-chromium/chromium.mjs'])
    cpSync(path, join(checkout, path), { recursive: true });
  for (const path of ['package.json', 'package-lock.json', 'tsconfig.json', 'electron.vite.config.ts'])
    write(path, '{}');
  for (const name of ['build', 'register']) write(`electron-on-chromium/${name}.mjs`, '');
  write('node_modules/electron-vite/package.json', '{ "bin": { "electron-vite": "cli.js" } }');
  write('node_modules/electron-vite/cli.js', '');
  write('node_modules/electron/install.js', "throw new TypeError('fetch failed')");
  write('out/main/index.js', "console.log('on chromium')");
  for (const name of ['npm', 'zenity']) writeProgram(`bin/${name}`, '');
  symlinkSync(process.execPath, join(checkout, 'bin/node'));
});
afterEach(() => rmSync(checkout, { recursive: true }));

interface Machine {
  platform?: NodeJS.Platform;
  user?: number;
  env?: NodeJS.ProcessEnv;
}

function start({ platform = 'linux', user = 1000, env }: Machine = {}) {
  write(
    'machine.mjs',
    `Object.defineProperty(process, 'platform', { value: '${platform}' });
    process.getuid = () => ${user};
    process.execPath = ${JSON.stringify(join(checkout, 'bin/node'))};`,
  );
  const { status, stdout, stderr } = spawnSync(
    process.execPath,
    ['--import', './machine.mjs', 'scripts/start.mjs'],
    {
      cwd: checkout,
      encoding: 'utf8',
      env: {
        PATH: join(checkout, 'bin'),
        DISPLAY: ':0',
        CHROMIUM_PATH: 'chromium',
        comspec: '/bin/sh',
        ...env,
      },
    },
  );
  return { status, output: stdout, warnings: stderr.split('\n').filter(Boolean) };
}

describe.skipIf(process.platform === 'win32')('npm start', () => {
  test('builds on Windows with spaces in the path of Node, and leaves apt alone', () => {
    writeProgram('bin/apt-get', ': > apt-ran');
    rmSync(join(checkout, 'bin/zenity'));
    const { status, output, warnings } = start({ platform: 'win32' });
    expect([status, output]).toEqual([0, expect.stringContaining('on chromium')]);
    expect(warnings.at(-1)).toContain('未安装 zenity');
    expect(existsSync(join(checkout, 'apt-ran'))).toBe(false);
  });

  test('says once that the download of Electron failed, and tries again at every start', () => {
    const [first, second] = [start(), start()];
    for (const { output } of [first, second]) expect(output).toMatch(/正在下载 Electron.*\non chromium/);
    expect(first.warnings).toEqual([expect.stringMatching(/连不上下载服务器.*Chromium.*ELECTRON_MIRROR/)]);
    expect(second.warnings).toEqual([]);
  });

  test.each([
    [0, true],
    [1000, false],
  ])('user %i runs Electron without its sandbox: %s', (user, isWithout) => {
    installElectron('echo "on electron $*"');
    const { output } = start({ user });
    expect(output).toContain('on electron');
    expect(output.includes('--no-sandbox')).toBe(isWithout);
  });

  test('goes on with Chromium when Electron crashes at once, and says how to mend its sandbox', () => {
    installElectron('ulimit -c 0; kill -TRAP $$');
    const { status, output, warnings } = start();
    expect([status, output]).toEqual([0, expect.stringContaining('on chromium')]);
    expect(warnings.join()).toMatch(/sudo chmod 4755 '.*dist\/chrome-sandbox'/);
  });

  test.each(['exit 1', 'kill -TERM $$'])('opens nothing else when Electron ends with %s', (ending) => {
    installElectron(ending);
    expect(start()).toEqual({ status: 1, output: expect.not.stringContaining('on chromium'), warnings: [] });
  });

  test('Ctrl-C reaches the console once, and it may take its time', async () => {
    installElectron(`exec node -e "
      process.on('SIGINT', () => console.log('interrupted'));
      process.on('SIGTERM', () => {
        console.log('asked to quit');
        setTimeout(() => process.exit(), 500);
      });
      setInterval(() => {}, 1000);
      console.log('ready');"`);
    const terminal = spawn(process.execPath, ['scripts/start.mjs'], {
      cwd: checkout,
      detached: true,
      env: { PATH: join(checkout, 'bin'), DISPLAY: ':0', CHROMIUM_PATH: 'chromium' },
    });
    let output = '';
    terminal.stdout.on('data', (piece) => (output += piece));
    await expect.poll(() => output).toContain('ready');
    process.kill(-terminal.pid!, 'SIGINT');
    await once(terminal, 'close');
    expect(output.split('ready\n')[1]).toBe('asked to quit\n');
  });

  test('without a display runs on Chromium and says that the windows are invisible', () => {
    installElectron('exit 1');
    const { output, warnings } = start({ env: { DISPLAY: '' } });
    expect(output).toContain('on chromium');
    expect(warnings).toEqual([expect.stringContaining('窗口不可见')]);
  });
});
