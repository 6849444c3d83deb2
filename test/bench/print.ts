import { test } from 'vitest';

export interface Bench {
  name: string;
  /** The figures, by what they measure, with their unit. */
  run: () => Promise<Record<string, string | number>>;
}

const benches = import.meta.glob<Bench>('./*.bench.ts');

for (const [file, load] of Object.entries(benches)) {
  if (!file.includes(process.env.BENCH ?? '')) continue;
  test(file, { timeout: 600_000 }, async () => {
    const { name, run } = await load();
    console.log(`\n${name}`);
    for (const [figure, value] of Object.entries(await run())) console.log(`  ${figure}: ${value}`);
  });
}
