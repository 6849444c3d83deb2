/*
 * Runs a command over SSH that prints about 100 MB and measures whether the console stays
 * responsive meanwhile. Two timers in the window keep their worst values in an object that lives
 * in the page; the test holds a handle to it and copies the values once the task has ended.
 */
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { startSshd } from '../peers/sshd';
import { figure, ms } from './figure';
import { followTask } from './in-console';

export const name = 'SSH 命令输出 100 MB';

/** Measures in a window for how long at most it stood still and waited for the main process. */
const watch = (page: Page) =>
  page.evaluateHandle(() => {
    const worst = { gap: 0, reply: 0 };
    let last = performance.now();
    // An idle window gives gaps of about 10 ms; one blocked for 120 ms shows as at least that.
    setInterval(() => {
      worst.gap = Math.max(worst.gap, performance.now() - last);
      last = performance.now();
    }, 10);
    setInterval(async () => {
      const asked = performance.now();
      await api.taskList();
      worst.reply = Math.max(worst.reply, performance.now() - asked);
    }, 20);
    return worst;
  });

export async function run() {
  const sshd = await startSshd();
  const app = await openApp();
  const runCommand = (command: string) =>
    followTask(app, () =>
      app.page.evaluate((params) => api.taskCreateSsh(params), { ...sshd.config, command }),
    );
  // The first connection loads what all of them need.
  await runCommand('true');
  const worst = await watch(app.page);
  // Base64 turns 75 MiB into 100 MiB, and a line break after each 100 characters adds one percent.
  const { seconds, grown } = await runCommand(`head -c ${75 * 1024 * 1024} /dev/urandom | base64 -w 100`);
  const { gap, reply } = await worst.jsonValue();
  await app.close();
  await sshd.stop();
  return {
    用时: figure(seconds, 's'),
    窗口最长停顿: ms(gap, { atMost: 150 }),
    主进程最慢的应答: ms(reply, { atMost: 150 }),
    主进程内存增长: figure(grown, 'MB', { atMost: 150 }),
  };
}
