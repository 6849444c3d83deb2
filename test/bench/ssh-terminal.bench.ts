/*
 * Measures an SSH terminal window from the keyboard: the echo of single keys, the time for 10 MB
 * of output, and how fast Ctrl-C brings back the prompt during a flood. Each wait ends when a
 * given line shows in the terminal, so the commands are shaped to keep older text from matching.
 */
import { openApp } from '../app';
import { startSshd } from '../peers/sshd';
import { addSshCredential, openTerminalWindow } from '../terminal-window';
import { figure, ms } from './figure';
import { measure } from './in-console';
import { median } from './median';
import { timeUntilLine } from './terminal-line';

export const name = 'SSH 终端';

const MB = 10;
const ROUNDS = 5;
const FLOOD_MS = 3000;

export async function run() {
  const [app, server] = await Promise.all([openApp(), startSshd()]);
  await addSshCredential(app, '服务器', server.config);
  const terminal = await openTerminalWindow(app);
  const { page } = terminal;
  await terminal.connect('服务器');

  const echoes: number[] = [];
  let line = '> ';
  for (const key of 'abcdefghijklmnopqrstu') echoes.push(await timeUntilLine(page, key, (line += key)));
  // Clears the typed letters, which would otherwise begin the next command.
  await page.keyboard.press('Control+u');

  // The quotes keep the echoed command from containing the awaited word, and the bare echo ends
  // the line that head cut off.
  await page.keyboard.type(`base64 -w 100 /dev/urandom | head -c ${MB}000000; echo; echo 'do'ne`);
  const seconds = (await timeUntilLine(page, 'Enter', 'done')) / 1000;

  const answers: number[] = [];
  const { grown } = await measure(app, async () => {
    for (let round = 0; round < ROUNDS; round++) {
      // The clear takes older prompts off the screen, so that the awaited one is the prompt after
      // Ctrl-C.
      await page.keyboard.type('clear; yes\n');
      await new Promise((resolve) => setTimeout(resolve, FLOOD_MS));
      answers.push(await timeUntilLine(page, 'Control+c', '>'));
    }
  });
  await app.close();
  await server.stop();
  return {
    '按键的回显（中位数）': ms(median(echoes), { atMost: 30 }),
    [`${MB} MB 输出`]: figure(seconds, 's', { atMost: 5 }),
    '输出期间 Ctrl-C 的应答（中位数）': ms(median(answers), { atMost: 1000 }),
    其中最慢: ms(Math.max(...answers)),
    输出期间主进程的内存增长: figure(grown, 'MB', { atMost: 100 }),
  };
}
