import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { vi } from 'vitest';
import { openApp } from '../app';

interface Console {
  page: Page;
  child: { pid?: number };
}

const MB = 1024 * 1024;

/** The memory of a process in MB. */
function memoryOf(pid: number): number {
  const [, kilobytes] = /^VmRSS:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? [];
  return (Number(kilobytes) * 1024) / MB;
}

/** How long some work takes, and how much the console's main process has grown at most meanwhile. */
export async function measure({ child }: Console, work: () => Promise<unknown>) {
  const before = memoryOf(child.pid!);
  let most = before;
  const look = () => (most = Math.max(most, memoryOf(child.pid!)));
  const watch = setInterval(look, 50);
  const began = performance.now();
  try {
    await work();
    look();
    return { seconds: (performance.now() - began) / 1000, grown: most - before };
  } finally {
    clearInterval(watch);
  }
}

/** The same for a task of the console, which it follows to its end. */
export const followTask = (app: Console, start: () => Promise<string>) =>
  measure(app, async () => {
    const id = await start();
    for (;;) {
      const task = await app.page.evaluate((id) => api.taskDetail(id), id);
      if (task!.status === 'completed') return;
      if (task!.status !== 'running') throw new Error(task!.message);
      await new Promise((resolve) => setTimeout(resolve, 50));
    }
  });

/** A console that tells for how many milliseconds at most its main process did nothing else. */
export async function openTimedApp() {
  const folder = mkdtempSync(join(tmpdir(), 'kivoran-stall-'));
  const file = join(folder, 'stall');
  const env = { NODE_OPTIONS: '--import ./test/bench/report-stall.mjs', STALL_FILE: file };
  const app = await openApp({ env });
  void app.exited.then(() => rmSync(folder, { recursive: true }));
  async function stallSinceLast(): Promise<number> {
    writeFileSync(file, '');
    app.child.kill('SIGUSR2');
    return Number(await vi.waitUntil(() => readFileSync(file, 'utf8'), 10_000));
  }
  return { ...app, stallSinceLast };
}
