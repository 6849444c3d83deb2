import { appendFileSync } from 'node:fs';
import { test } from 'vitest';
import { formatFigure, missesLimit, type Figures } from './figure';

export interface Bench {
  name: string;
  run: () => Promise<Figures>;
}

const benches = import.meta.glob<Bench>('./*.bench.ts');
/** Both are set by `npm run bench`: the bench to run, and the file that collects the misses of all. */
const { BENCH, BENCH_MISSES } = process.env;

test(BENCH!, { timeout: 30 * 60_000 }, async () => {
  const { name, run } = await benches[`./${BENCH}`]!();
  console.log(`\n${name}`);
  for (const [label, figure] of Object.entries(await run())) {
    const line = `${label}: ${formatFigure(figure)}`;
    console.log(`${missesLimit(figure) ? '✗' : ' '} ${line}`);
    if (missesLimit(figure)) appendFileSync(BENCH_MISSES!, `  ${name} · ${line}\n`);
  }
});
