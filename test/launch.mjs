import { spawn } from 'node:child_process';
import { createInterface } from 'node:readline';
import { chromium } from 'playwright-core';

/**
 * Starts the console with a debugging port and connects to its windows.
 * @param {string} command
 * @param {string[]} args
 * @param {NodeJS.ProcessEnv} env added to this process's own
 */
export async function launch(command, args, env = {}) {
  const child = spawn(command, [...args, '--remote-debugging-port=0'], {
    env: { ...process.env, ...env },
    stdio: ['ignore', 'inherit', 'pipe'],
  });
  const stop = () => child.kill('SIGKILL');
  process.once('exit', stop);
  /** @type {Promise<number | null>} */
  const exited = new Promise((resolve) => {
    child.once('exit', (code) => {
      process.off('exit', stop);
      resolve(code);
    });
  });

  /** @type {string} */
  const endpoint = await new Promise((resolve, reject) => {
    createInterface(child.stderr).on('line', (line) => {
      const address = /^DevTools listening on (ws:\S+)/.exec(line)?.[1];
      if (address) resolve(address);
      else process.stderr.write(`${line}\n`);
    });
    void exited.then((code) => reject(new Error(`The console ended with ${code} before its window opened`)));
  });
  // Otherwise a file that a test chooses is sent as bytes and has no path.
  const browser = await chromium.connectOverCDP(endpoint, { isLocal: true });
  return { child, exited, browser, endpoint };
}
