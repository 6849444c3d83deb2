/*
 * Measures the main window at rest and the delivery of a large event to it. Processor time is read
 * from Linux's `/proc`, summed over the app's main process and its descendants, once before and
 * once after an idle stretch. Events are triggered by a signal to the main process, which a
 * preloaded module is there to answer.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import { openApp, type App } from '../app';
import { figure, ms } from './figure';
import { median } from './median';

export const name = '主窗口';

const IDLE_SECONDS = 10;
/** How `/proc` counts time. */
const TICKS_PER_SECOND = 100;

/** What `/proc/<pid>/stat` tells after the program's name, which may hold blanks. */
const statusOf = (pid: string) =>
  readFileSync(`/proc/${pid}/stat`, 'utf8')
    .replace(/^.*\) /s, '')
    .split(' ');

/** Seconds of processor time that the console and all its windows have used. */
function processorTime(root: number): number {
  const processes = readdirSync('/proc')
    .filter((name) => /^\d+$/.test(name))
    .flatMap((pid) => {
      try {
        const status = statusOf(pid);
        // With the pid and the name cut off, index 0 is the state, 1 the parent, and 11 and 12 are
        // user and system time in ticks.
        const ticks = Number(status[11]) + Number(status[12]);
        return [{ pid: Number(pid), parent: Number(status[1]), ticks }];
      } catch {
        return []; // It has just ended.
      }
    });
  // Grows the family until a pass adds nobody. One pass may not do, as a child can be listed
  // before its parent: with root 10, a list of 30 (parent 20) and then 20 (parent 10) needs a
  // second pass to take in 30.
  const family = new Set([root]);
  for (let size = 0; size < family.size;) {
    size = family.size;
    for (const { pid, parent } of processes) if (family.has(parent)) family.add(pid);
  }
  const ticks = processes.filter(({ pid }) => family.has(pid)).map((one) => one.ticks);
  return ticks.reduce((sum, own) => sum + own, 0) / TICKS_PER_SECOND;
}

async function idleLoad({ page, child }: App, bgMode: string): Promise<number> {
  // Stored before the reload, so that the page starts with this background.
  await page.evaluate((bgMode) => localStorage.setItem('appearance', JSON.stringify({ bgMode })), bgMode);
  await page.reload();
  await page.getByText('数据概览').first().waitFor();
  await pause(3000);
  const before = processorTime(child.pid!);
  await pause(IDLE_SECONDS * 1000);
  // Percent of one core: 0.4 s used over 10 s gives 4.
  return ((processorTime(child.pid!) - before) / IDLE_SECONDS) * 100;
}

/** From the main process's word to the page's listener, in milliseconds. */
async function eventTime({ page, child }: App): Promise<number> {
  // Left unawaited, since it settles only after the signal that is sent further down.
  const heard = page.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const stop = api.wsOnEvent((event) => {
          stop();
          // Origin plus now is wall-clock time, which can be compared with a stamp from another
          // process.
          resolve(performance.timeOrigin + performance.now() - (event as unknown as { sent: number }).sent);
        });
        document.title = 'listening';
      }),
  );
  // The title tells that the listener is in place. It is emptied again so that the next round
  // cannot take the old word for its own.
  await page.waitForFunction(() => document.title === 'listening');
  await page.evaluate(() => void (document.title = ''));
  child.kill('SIGUSR2');
  return heard;
}

export async function run() {
  const app = await openApp({
    env: { NODE_OPTIONS: `--import ${new URL('./send-event.mjs', import.meta.url).href}` },
  });
  const events: number[] = [];
  for (let round = 0; round < 15; round++) events.push(await eventTime(app));
  const still = await idleLoad(app, 'static');
  const moving = await idleLoad(app, 'dynamic');
  await app.close();
  return {
    '1 MB 的事件到达页面（中位数）': ms(median(events), { atMost: 15 }),
    '空闲主窗口占用一个核心，静态背景': figure(still, '%', { atMost: 5 }),
    '同上，动态背景（无 GPU 时由软件绘制）': figure(moving, '%', { atMost: 20 }),
  };
}
