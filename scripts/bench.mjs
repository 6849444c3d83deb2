// `npm run bench`: prints the figures that matter for speed; an argument picks benches by file name.
import { spawnSync } from 'node:child_process';
import { build, installPackages } from './setup.mjs';

process.env.ELECTRON_SKIP_BINARY_DOWNLOAD = '1';
installPackages();
build();
const { status } = spawnSync('npx', ['vitest', 'run', '--project', 'bench', '--disable-console-intercept'], {
  stdio: 'inherit',
  env: { ...process.env, BENCH: process.argv[2] ?? '' },
  shell: process.platform === 'win32',
});
process.exit(status ?? 1);
