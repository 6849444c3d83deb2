import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { app } from 'electron';
import { expect, test, vi } from 'vitest';
import { isOnlyInstance } from './single-instance';

vi.mock('electron', () => import('../test/electron-stub'));

test('a console has its profile alone, hears of later starts, and leaves nothing that keeps the next one out', async () => {
  const socket = join(app.getPath('userData'), 'running-console');
  const killed = spawn(process.execPath, [
    '-e',
    `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`,
  ]);
  await once(killed, 'exit');
  expect(existsSync(socket)).toBe(true);

  const [showWindow, another] = [vi.fn(), vi.fn()];
  expect(await isOnlyInstance(showWindow)).toBe(true);
  expect(await isOnlyInstance(another)).toBe(false);
  await expect.poll(() => showWindow).toHaveBeenCalledOnce();
  expect(another).not.toHaveBeenCalled();
});
