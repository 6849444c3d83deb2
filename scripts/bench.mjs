// `npm run bench`: prints the figures that matter for speed, then those that miss their limit. An argument picks benches by file name.
import { readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { runTool } from './run.mjs';
import { build, installPackages } from './setup.mjs';

installPackages();
build();
const names = readdirSync('test/bench')
  .filter((name) => name.endsWith('.bench.ts') && name.includes(process.argv[2] ?? ''))
  .toSorted();
const missesFile = join(tmpdir(), `kivoran-bench-${process.pid}`);
writeFileSync(missesFile, '', { flag: 'wx' });
process.on('exit', () => rmSync(missesFile));

// One process each, or they would find each other's data and memory.
const measure = (name) =>
  runTool('vitest', ['run', '--project', 'bench', '--disable-console-intercept', '--reporter=dot'], {
    env: { ...process.env, BENCH: name, BENCH_MISSES: missesFile },
  });
const failed = names.filter((name) => !measure(name));

const misses = readFileSync(missesFile, 'utf8');
console.log(misses ? `未达标的指标：\n${misses}` : '测得的指标全部达标。');
if (failed.length) console.error(`未能测量：${failed.join(' ')}`);
process.exit(failed.length ? 1 : 0);
