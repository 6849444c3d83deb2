import { readFileSync } from 'node:fs';
import type { Page } from 'playwright-core';

const MB = 1024 * 1024;

/** The memory of a process in MB. */
function memoryOf(pid: number): number {
  const [, kilobytes] = /^VmRSS:\s*(\d+)/m.exec(readFileSync(`/proc/${pid}/status`, 'utf8')) ?? [];
  return (Number(kilobytes) * 1024) / MB;
}

/** Follows a task of the console to its end, and how much the console's main process has grown at most meanwhile. */
export async function followTask(app: { page: Page; child: { pid?: number } }, start: () => Promise<string>) {
  const pid = app.child.pid!;
  const before = memoryOf(pid);
  let most = before;
  const began = performance.now();
  const id = await start();
  for (;;) {
    const task = await app.page.evaluate((id) => api.taskDetail(id), id);
    most = Math.max(most, memoryOf(pid));
    if (task!.status === 'completed')
      return { seconds: (performance.now() - began) / 1000, grown: most - before };
    if (task!.status !== 'running') throw new Error(task!.message);
    await new Promise((resolve) => setTimeout(resolve, 50));
  }
}
