import { readdirSync, readFileSync } from 'node:fs';
import { setTimeout as pause } from 'node:timers/promises';
import type { Page } from 'playwright-core';
import { openApp, type App } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { median } from './median';

export const name = '主窗口';

const MB = 1024 * 1024;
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
        const ticks = Number(status[11]) + Number(status[12]);
        return [{ pid: Number(pid), parent: Number(status[1]), ticks }];
      } catch {
        return []; // It has just ended.
      }
    });
  const family = new Set([root]);
  for (let size = 0; size < family.size;) {
    size = family.size;
    for (const { pid, parent } of processes) if (family.has(parent)) family.add(pid);
  }
  const ticks = processes.filter(({ pid }) => family.has(pid)).map((one) => one.ticks);
  return ticks.reduce((sum, own) => sum + own, 0) / TICKS_PER_SECOND;
}

async function idleLoad({ page, child }: App, bgMode: string): Promise<string> {
  await page.evaluate((bgMode) => localStorage.setItem('appearance', JSON.stringify({ bgMode })), bgMode);
  await page.reload();
  await page.getByText('数据概览').first().waitFor();
  await pause(3000);
  const before = processorTime(child.pid!);
  await pause(IDLE_SECONDS * 1000);
  return `${(((processorTime(child.pid!) - before) / IDLE_SECONDS) * 100).toFixed(1)} %`;
}

/** From a page's word to a node until the node's answer of so many bytes is there, in milliseconds. */
const answerTimes = (page: Page, bytes: number) =>
  page.evaluate(async (bytes) => {
    const nextEvent = (type: string) =>
      new Promise<number>((resolve) => {
        const stop = api.wsOnEvent((event) => {
          if (event.event !== type) return;
          stop();
          resolve(event.connId);
        });
      });
    const open = nextEvent('open');
    api.wsOpen(1, '/echo');
    const connection = await open;
    const times: number[] = [];
    for (let round = 0; round < 20; round++) {
      const began = performance.now();
      const answer = nextEvent('message');
      api.wsSend(connection, String(bytes));
      await answer;
      times.push(performance.now() - began);
    }
    api.wsClose(connection);
    return times;
  }, bytes);

export async function run() {
  const app = await openApp();
  const still = await idleLoad(app, 'static');
  const moving = await idleLoad(app, 'dynamic');

  const fleet = fleetOf(app.page);
  const node = await fleet.startNode(1);
  node.talk('/echo', (socket) => {
    socket.on('message', (wanted) => socket.send(Buffer.alloc(Number(wanted), 'x').toString()));
  });
  const small = median(await answerTimes(app.page, 1));
  const large = median(await answerTimes(app.page, MB));
  await fleet.stop();
  await app.close();
  return {
    '1 MB 的事件到达页面，连同节点到控制台的传输（15 ms 以内）': `${(large - small).toFixed(1)} ms`,
    '空闲主窗口占用一个核心，静态背景（5 % 以内）': still,
    '同上，动态背景（无 GPU 时由软件绘制）': moving,
  };
}
