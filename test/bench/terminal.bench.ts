import type { Page } from 'playwright-core';
import { openApp } from '../app';
import { fleetOf } from '../peers/fleet/in-application';
import { figure, ms } from './figure';
import { median } from './median';
import { soon } from './until-shown';

export const name = '节点终端';

const MB = 10;
const ROUNDS = 5;

/**
 * Presses a key and answers after how many milliseconds a line of the terminal is what is awaited. The page itself takes
 * the time: a flood of output keeps Playwright busy, too.
 */
async function timeUntilShown(page: Page, key: string, line: string): Promise<number> {
  const watch = await page.evaluateHandle((line) => {
    const nextFrame = () => new Promise((resolve) => requestAnimationFrame(resolve));
    const isShown = () =>
      [...document.querySelectorAll('.xterm-rows > div')].some((row) => row.textContent!.trim() === line);
    async function timeFromKey() {
      const pressed = await new Promise<number>((resolve) =>
        addEventListener('keydown', ({ key }) => key !== 'Control' && resolve(performance.now()), true),
      );
      while (!isShown()) await nextFrame();
      return performance.now() - pressed;
    }
    return { time: timeFromKey() };
  }, line);
  await page.keyboard.press(key);
  return soon(watch.evaluate(({ time }) => time));
}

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

  await page.keyboard.type(`base64 -w 100 /dev/urandom | head -c ${MB}000000; echo; echo 'do'ne`);
  const seconds = (await timeUntilShown(page, 'Enter', 'done')) / 1000;

  const answers: number[] = [];
  for (let round = 0; round < ROUNDS; round++) {
    await page.keyboard.type('clear; yes\n');
    await new Promise((resolve) => setTimeout(resolve, 1500));
    answers.push(await timeUntilShown(page, 'Control+c', '>'));
  }
  await fleet.stop();
  await app.close();
  return {
    [`${MB} MB 输出`]: figure(seconds, 's', { atMost: 5 }),
    '输出期间 Ctrl-C 的应答（中位数）': ms(median(answers), { atMost: 300 }),
    其中最慢: ms(Math.max(...answers)),
  };
}
