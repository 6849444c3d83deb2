// `npm run bench`: prints the figures that matter for speed; an argument picks benches by file name.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { build, installPackages } from './setup.mjs';

process.env.ELECTRON_SKIP_BINARY_DOWNLOAD = '1';
installPackages();
build();
const names = readdirSync('test/bench')
  .filter((name) => name.endsWith('.bench.ts') && name.includes(process.argv[2] ?? ''))
  .toSorted();
// One process each, or they would find each other's data and memory.
const failed = names.filter((name) => {
  const { status } = spawnSync(
    'npx',
    ['vitest', 'run', '--project', 'bench', '--disable-console-intercept', '--reporter=dot'],
    { stdio: 'inherit', env: { ...process.env, BENCH: name }, shell: process.platform === 'win32' },
  );
  return status !== 0;
});
if (failed.length) console.error(`未能测量：${failed.join(' ')}`);
process.exit(failed.length ? 1 : 0);
