import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { openApp } from '../app';
import { ms } from './figure';
import { median } from './median';

export const name = '启动';

export async function run() {
  const profile = mkdtempSync(join(tmpdir(), 'kivoran-bench-'));
  await (await openApp({ profile })).close();
  const starts: number[] = [];
  for (let round = 0; round < 5; round++) {
    const began = performance.now();
    const app = await openApp({ profile, frameOnly: true });
    await app.page.getByText('数据概览').first().waitFor();
    starts.push(performance.now() - began);
    await app.close();
  }
  rmSync(profile, { recursive: true });
  return { '第二次启动到主窗口可用（中位数）': ms(median(starts)) };
}
