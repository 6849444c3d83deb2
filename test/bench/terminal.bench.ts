/*
 * Measures the node terminal under a flood of output: how long 10 MB take to show, and how soon
 * Ctrl-C brings the prompt back. One terminal serves both parts, so the flood must have ended
 * before the rounds start.
 */
import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { figure, ms } from './figure';
import { median } from './median';
import { timeUntilLine } from './terminal-line';

export const name = '节点终端';

const MB = 10;
const ROUNDS = 5;

async function openTerminal(page: Page): Promise<void> {
  await page.evaluate(() => void (location.hash = '#/node/list'));
  await page.getByText('工具箱').click();
  await page.getByText('打开终端').click();
  await page.locator('.xterm-helper-textarea:focus').waitFor();
  await page.keyboard.type("PS1='> '; clear\n");
}

export async function run() {
  const app = await openApp();
  const { page } = app;
  const fleet = fleetOf(page);
  await fleet.startNode(1);
  await openTerminal(page);

  // No newline is typed, because timeUntilLine presses Enter and starts its clock with it. The
  // split 'do'ne keeps the echoed command from passing for the awaited line.
  await page.keyboard.type(`base64 -w 100 /dev/urandom | head -c ${MB}000000; echo; echo 'do'ne`);
  const seconds = (await timeUntilLine(page, 'Enter', 'done')) / 1000;

  const answers: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.keyboard.type('clear; yes\n');
    // Lets the flood build up before it is interrupted.
    await new Promise((resolve) => setTimeout(resolve, 1500));
    answers.push(await timeUntilLine(page, 'Control+c', '>'));
  }
  await fleet.stop();
  await app.close();
  return {
    [`${MB} MB 输出`]: figure(seconds, 's', { atMost: 5 }),
    '输出期间 Ctrl-C 的应答（中位数）': ms(median(answers), { atMost: 300 }),
    其中最慢: ms(Math.max(...answers)),
  };
}
