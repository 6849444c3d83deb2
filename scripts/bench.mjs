// `npm run bench`: prints the figures that matter for speed; an argument picks benches by file name.
import { readdirSync } from 'node:fs';
import { runTool } from './run.mjs';
import { build, installPackages } from './setup.mjs';

installPackages();
build();
const names = readdirSync('test/bench')
  .filter((name) => name.endsWith('.bench.ts') && name.includes(process.argv[2] ?? ''))
  .toSorted();
// One process each, or they would find each other's data and memory.
const measure = (name) =>
  runTool('vitest', ['run', '--project', 'bench', '--disable-console-intercept', '--reporter=dot'], {
    env: { ...process.env, BENCH: name },
  });
const failed = names.filter((name) => !measure(name));
if (failed.length) console.error(`未能测量：${failed.join(' ')}`);
process.exit(failed.length ? 1 : 0);
