// `npm test`: sets up what the tests need and runs them all; arguments reach the runner.
import { spawnSync } from 'node:child_process';
import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { BROWSER, build, installPackages, installSystemPackages } from './setup.mjs';

process.env.ELECTRON_SKIP_BINARY_DOWNLOAD = '1';
/** The real peers that tests talk to, and the browser that draws the windows. */
const PEERS = [...BROWSER, 'openssl', 'openssh-server', 'openssh-client', 'apache2-bin'];

installPackages();
if (process.platform === 'linux' && !installSystemPackages(PEERS))
  console.warn(`未能安装全部测试所需的软件包：${PEERS.join(' ')}`);
build();

// Takes along whatever a test that was cut off leaves behind.
const temporary = mkdtempSync(join(tmpdir(), 'kvr-'));
// Started by root, a test's web server reads its files as somebody else.
chmodSync(temporary, 0o755);
process.on('exit', () => rmSync(temporary, { recursive: true, force: true, maxRetries: 5 }));
Object.assign(process.env, { TMPDIR: temporary, TEMP: temporary });

const only = process.argv.slice(2);
const steps = [
  ...(only.length
    ? []
    : [
        ['npm', 'run', '--silent', 'typecheck'],
        ['npm', 'run', '--silent', 'lint'],
      ]),
  ['npx', 'vitest', 'run', '--project', '!bench', ...only],
];
for (const [command, ...args] of steps) {
  const { status } = spawnSync(command, args, { stdio: 'inherit', shell: process.platform === 'win32' });
  if (status !== 0) process.exit(status ?? 1);
}
