/*
 * Walks ten times through the pages of a trial console, then leaves it idle for 65 seconds. The
 * window's heap is read after each round, and the growth from the first round to the last must
 * stay within 20 MB. Requests reach this bench through a file that a preloaded module appends to,
 * so they are counted by reading that file. Emptying it between the walk and the pause keeps the
 * two counts apart.
 */
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { onTestFinished } from 'vitest';
import { EVERY_PAGE, see } from '../every-page';
import { openTrialConsole } from '../trial-console';
import { figure } from './figure';

export const name = '遍历全部页面';

const ROUNDS = 10;
/** Longer than any page waits between two reads. */
const IDLE_SECONDS = 65;

async function heapOf(page: Page): Promise<number> {
  const devtools = await page.context().newCDPSession(page);
  // Without a collection first, garbage not yet freed would count as growth.
  await devtools.send('HeapProfiler.collectGarbage');
  const { usedSize } = await devtools.send('Runtime.getHeapUsage');
  await devtools.detach();
  return usedSize / 1024 ** 2;
}

export async function run() {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-bench-'));
  const requestsFile = join(folder, 'requests');
  // The file is read anew at each call. The filter drops the empty string after the last newline,
  // so an emptied file gives 0 requests.
  const requests = () => readFileSync(requestsFile, 'utf8').split('\n').filter(Boolean);
  const { page, close } = await openTrialConsole({
    REQUESTS_FILE: requestsFile,
    NODE_OPTIONS: `--import ${new URL('./note-requests.mjs', import.meta.url).href}`,
  });
  onTestFinished(close);

  const heaps: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    for (const place of EVERY_PAGE) await see(page, place);
    heaps.push(await heapOf(page));
  }
  // Counted here because the file is emptied next.
  const whileVisiting = requests().length;
  // The walk ends on a page that reads nothing.
  writeFileSync(requestsFile, '');
  await pause(IDLE_SECONDS * 1000);
  const whileIdle = requests();
  rmSync(folder, { recursive: true });

  return {
    第一轮后窗口的堆: figure(heaps[0]!, 'MB'),
    [`${ROUNDS} 轮后的增长`]: figure(heaps.at(-1)! - heaps[0]!, 'MB', { atMost: 20 }),
    遍历期间的请求: figure(whileVisiting, '个'),
    [[`此后 ${IDLE_SECONDS} 秒内的请求`, ...new Set(whileIdle)].join(' ')]: figure(whileIdle.length, '个', {
      atMost: 0,
    }),
  };
}
