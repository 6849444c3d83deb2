import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';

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
