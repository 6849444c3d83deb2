/*
 * Runs `start.mjs` as a child process in a temporary checkout and judges it by its exit status,
 * its printed lines and the files it leaves. A hook builds that folder before each test and keeps
 * its path in `checkout`, which the helpers read. A test then swaps programs in it and starts the
 * script on a pretended platform and user. Whether `on electron` or `on chromium` is printed tells
 * which way the script went. The second group puts the real installer back and feeds it from a
 * local server.
 */
import { execFileSync, spawn } from 'node:child_process';
import { createHash } from 'node:crypto';
import { once } from 'node:events';
import {
  cpSync,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { text } from 'node:stream/consumers';
import { afterEach, beforeEach, describe, expect, test } from 'vitest';
import { serve } from '../test/peers/loopback';

let checkout: string;

/**
 * The mode makes programs executable, but it counts only for a new file; one that exists keeps its
 * own.
 */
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
  // `run.mjs` takes its root from its own place and changes to it, so these copies work on the
  // temporary folder and not on the real checkout.
  for (const path of ['scripts', 'electron-on-chromium/chromium.mjs'])
    cpSync(path, join(checkout, path), { recursive: true });
  for (const path of ['package.json', 'package-lock.json', 'tsconfig.json', 'electron.vite.config.ts'])
    write(path, '{}');
  for (const name of ['build', 'register']) write(`electron-on-chromium/${name}.mjs`, '');
  write('node_modules/electron-vite/package.json', '{ "bin": { "electron-vite": "cli.js" } }');
  write('node_modules/electron-vite/cli.js', '');
  // `reasonIn` finds this message in the stack, so by default the download fails at once and
  // Chromium takes over.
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

function launch({ platform = 'linux', user = 1000, env }: Machine = {}) {
  // `--import` loads this before `start.mjs`, whose modules read the platform as they load.
  // Programs started from there see the real machine.
  write(
    'machine.mjs',
    `Object.defineProperty(process, 'platform', { value: '${platform}' });
    process.getuid = () => ${user};
    process.execPath = ${JSON.stringify(join(checkout, 'bin/node'))};`,
  );
  // In a group of its own the script can be signalled as by a terminal, without hitting the test
  // runner. The environment is not inherited, so no real proxy or mirror gets in. For win32 Node
  // takes its shell from `comspec`.
  return spawn(process.execPath, ['--import', './machine.mjs', 'scripts/start.mjs'], {
    cwd: checkout,
    detached: true,
    env: {
      PATH: join(checkout, 'bin'),
      DISPLAY: ':0',
      CHROMIUM_PATH: 'chromium',
      comspec: '/bin/sh',
      ...env,
    },
  });
}

async function start(machine?: Machine) {
  const terminal = launch(machine);
  // Both streams are read while the program runs: a full pipe would stall it.
  const [[status], output, warnings] = await Promise.all([
    once(terminal, 'exit'),
    text(terminal.stdout),
    text(terminal.stderr),
  ]);
  return { status, output, warnings: warnings.split('\n').filter(Boolean) };
}

describe.skipIf(process.platform === 'win32')('npm start', () => {
  test('builds on Windows with spaces in the path of Node, and leaves apt alone', async () => {
    writeProgram('bin/apt-get', ': > apt-ran');
    rmSync(join(checkout, 'bin/zenity'));
    const { status, output, warnings } = await start({ platform: 'win32', env: { TEMP: tmpdir() } });
    expect([status, output]).toEqual([0, expect.stringContaining('on chromium')]);
    // The failed download warns first, so this warning is the last. Off Linux,
    // `installSystemPackages` returns before it calls apt.
    expect(warnings.at(-1)).toContain('未安装 zenity');
    expect(existsSync(join(checkout, 'apt-ran'))).toBe(false);
  });

  test('tries to download Electron at every start, and says each time why that failed', async () => {
    // The second round finds the stamps of the first, but this failure does not go through
    // `warnOnce` and is told again.
    for (let day = 0; day < 2; day++) {
      const { output, warnings } = await start();
      expect(output).toMatch(/正在下载 Electron.*\non chromium/);
      expect(warnings).toEqual([expect.stringMatching(/连不上下载服务器.*Chromium.*ELECTRON_MIRROR/)]);
    }
  });

  test.each([
    [0, true],
    [1000, false],
  ])('user %i runs Electron without its sandbox: %s', async (user, isWithout) => {
    installElectron('echo "on electron $*"');
    const { output } = await start({ user });
    expect(output).toContain('on electron');
    expect(output.includes('--no-sandbox')).toBe(isWithout);
  });

  test('goes on with Chromium when Electron crashes at once, and says how to mend its sandbox', async () => {
    // SIGTRAP is no stop signal and comes within ten seconds, so it counts as a crash. `ulimit`
    // prevents a core file.
    installElectron('ulimit -c 0; kill -TRAP $$');
    const { status, output, warnings } = await start();
    expect([status, output]).toEqual([0, expect.stringContaining('on chromium')]);
    expect(warnings.join()).toMatch(/sudo chmod 4755 '.*dist\/chrome-sandbox'/);
  });

  test.runIf(process.platform === 'linux')(
    'goes on with Chromium when Electron lacks libraries, and names them',
    async () => {
      installElectron('');
      // Both names have nine characters and `latin1` keeps every byte, so nothing changes but the
      // library asked for. The loader cannot find it and ends the program with 127.
      const program = readFileSync('/usr/bin/env', 'latin1').replaceAll('libc.so.6', 'libX.so.6');
      writeFileSync(join(checkout, 'node_modules/electron/dist/electron'), program, 'latin1');
      const { output, warnings } = await start();
      expect(output).toContain('on chromium');
      expect(warnings).toEqual([
        expect.stringContaining('error while loading shared libraries: libX.so.6'),
        expect.stringMatching(/缺少.*libX\.so\.6$/),
        expect.stringContaining('Chromium'),
      ]);
    },
  );

  // Code 1 is not 127 and SIGTERM is a stop signal, so neither counts as a crash. After the signal
  // the code is null, which `start.mjs` turns into 1.
  test.each(['exit 1', 'kill -TERM $$'])('opens nothing else when Electron ends with %s', async (ending) => {
    installElectron(ending);
    expect(await start()).toEqual({
      status: 1,
      output: expect.not.stringContaining('on chromium'),
      warnings: [],
    });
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
    const terminal = launch();
    let output = '';
    terminal.stdout.on('data', (piece) => (output += piece));
    await expect.poll(() => output).toContain('ready');
    // The minus sign addresses the whole group. The console runs in another, so only `start.mjs`
    // gets SIGINT, and passes on SIGTERM; `interrupted` would show that the first had come through
    // too.
    process.kill(-terminal.pid!, 'SIGINT');
    await once(terminal, 'close');
    expect(output.split('ready\n')[1]).toBe('asked to quit\n');
  });

  test('without a display runs on Chromium and says that the windows are invisible', async () => {
    // Had Electron been tried, its code 1 would have ended the start without Chromium.
    installElectron('exit 1');
    const { output, warnings } = await start({ env: { DISPLAY: '' } });
    expect(output).toContain('on chromium');
    expect(warnings).toEqual([expect.stringContaining('窗口不可见')]);
  });
});

describe.skipIf(process.platform === 'win32')('the download of Electron', () => {
  let archive: Buffer;

  // The installer of the real package, for an Electron that only says that it runs.
  beforeEach(() => {
    for (const name of ['install.js', 'package.json'])
      cpSync(`node_modules/electron/${name}`, join(checkout, 'node_modules/electron', name));
    // Node follows a link to the real folder, so these packages find their own dependencies there.
    for (const scope of ['@electron', '@electron-internal'])
      symlinkSync(resolve('node_modules', scope), join(checkout, 'node_modules', scope));
    writeProgram('electron', 'echo on electron');
    execFileSync('zip', ['-q', 'electron.zip', 'electron'], { cwd: checkout });
    archive = readFileSync(join(checkout, 'electron.zip'));
    const { version } = JSON.parse(readFileSync('node_modules/electron/package.json', 'utf8'));
    const name = `electron-v${version}-${process.platform}-${process.arch}.zip`;
    const checksums = { [name]: createHash('sha256').update(archive).digest('hex') };
    write('node_modules/electron/checksums.json', JSON.stringify(checksums));
    mkdirSync(join(checkout, 'temporary'));
    const script = 'scripts/install-electron.mjs';
    // The text must match the script's constant, or the limit stays at 60 seconds. The tests below
    // count on 3, in their pauses and in the expected message.
    write(script, readFileSync(script, 'utf8').replace('SECONDS = 60', 'SECONDS = 3'));
  });

  async function mirror(answer: (response: ServerResponse) => void): Promise<NodeJS.ProcessEnv> {
    const server = createServer((request, response) => {
      // `ELECTRON_MIRROR` has no final slash below; `installerEnvironment` adds it. Otherwise the
      // path would begin with `/electronv` and get 404.
      if (!request.url!.startsWith('/electron/v')) return response.writeHead(404).end();
      response.writeHead(200, { 'Content-Length': archive.length });
      response.write(archive.subarray(0, 100));
      answer(response);
    });
    return {
      ELECTRON_MIRROR: `http://127.0.0.1:${await serve(server)}/electron`,
      electron_config_cache: join(checkout, 'cache'),
      TMPDIR: join(checkout, 'temporary'),
    };
  }
  const leftovers = () =>
    ['temporary', 'node_modules/electron'].flatMap((folder) =>
      readdirSync(join(checkout, folder)).filter((name) => folder === 'temporary' || name === 'dist'),
    );

  test('may take longer than the silence that would end it', async () => {
    const env = await mirror((response) => {
      const pieces = 6;
      const size = Math.ceil((archive.length - 100) / pieces);
      // The pieces leave at 0, 700 and so on to 3500 ms: longer in all than the limit of 3000, but
      // each starts the count anew.
      for (let piece = 0; piece < pieces; piece++)
        setTimeout(() => response.write(archive.subarray(100 + piece * size).subarray(0, size)), piece * 700);
    });
    const { output, warnings } = await start({ env });
    expect([output, warnings]).toEqual([expect.stringContaining('on electron'), []]);
    expect(leftovers()).toEqual(['dist']);
  });

  // The first row sends nothing after its 100 bytes, until the timer aborts. The last fills the
  // promised length with zeros, so only the checksum can tell.
  test.each<[string, string, (response: ServerResponse) => void]>([
    ['falls silent', '3 秒没有收到数据', () => {}],
    ['breaks off', '下载中断', (response) => setTimeout(() => response.destroy(), 100)],
    ['is another file', '下载到的文件有误', (response) => response.end(Buffer.alloc(archive.length - 100))],
  ])('that %s leaves a reason and nothing else', async (_, reason, answer) => {
    const { output, warnings } = await start({ env: await mirror(answer) });
    expect(output).toContain('on chromium');
    expect(warnings).toEqual([expect.stringContaining(`Electron 下载失败（${reason}`)]);
    expect(leftovers()).toEqual([]);
  });

  test('ends with Ctrl-C, and nothing is left or opened', async () => {
    // The answer runs after `launch` has returned, so `terminal` is set by then. The script
    // catches the signal, cleans up and exits by itself, hence code 1 and no signal.
    const terminal: ReturnType<typeof launch> = launch({
      env: await mirror(() => process.kill(-terminal.pid!, 'SIGINT')),
    });
    const output = text(terminal.stdout);
    expect(await once(terminal, 'exit')).toEqual([1, null]);
    expect(await output).not.toContain('on chromium');
    expect(leftovers()).toEqual([]);
  });

  test('goes through the proxy of the environment', async () => {
    const proxy = createServer();
    const asked: string[] = [];
    proxy.on('connect', (request, socket) => {
      asked.push(request.url!);
      socket.end('HTTP/1.1 403 Forbidden\r\n\r\n');
    });
    const HTTPS_PROXY = `http://127.0.0.1:${await serve(proxy)}`;
    // Only the folders of `mirror` matter here, as the later address replaces its own. With https
    // the proxy is asked for a tunnel, and its refusal ends the download.
    const env = { ...(await mirror(() => {})), HTTPS_PROXY, ELECTRON_MIRROR: 'https://mirror.example.com/' };
    expect((await start({ env })).warnings).toEqual([expect.stringContaining('连不上下载服务器')]);
    expect(asked).toEqual(['mirror.example.com:443']);
  });
});
