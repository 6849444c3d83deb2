// `npm test`: sets up what the tests need and runs them all; arguments reach the runner.
import { chmodSync, mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runNpm, runTool } from './run.mjs';
import { BROWSER, build, installPackages, installSystemPackages } from './setup.mjs';

/** The real peers that tests talk to, and the browser that draws the windows. */
const PEERS = [
  ...BROWSER,
  'openssl',
  'openssh-server',
  'openssh-client',
  'apache2-bin',
  'nginx',
  'libnginx-mod-http-dav-ext',
  'pebble',
  'oathtool',
  'curl',
  'zip',
  'unzip',
  'qemu-system-x86',
  'xvfb',
  'xdotool',
  'tmux',
  'vim',
];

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
const isChecked = only.length > 0 || (runNpm('run --silent typecheck') && runNpm('run --silent lint'));
process.exit(isChecked && runTool('vitest', ['run', '--project', '!bench', ...only]) ? 0 : 1);
