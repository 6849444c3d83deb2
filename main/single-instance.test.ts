/*
 * Runs isOnlyInstance against real sockets in the profile folder, each time after a killed child
 * process has left a socket file that nobody answers.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { existsSync, rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import { app } from 'electron';
import { expect, onTestFinished, test, vi } from 'vitest';
import { isOnlyInstance } from './single-instance';

vi.mock('electron', () => import('../test/electron-stub'));

/**
 * Has to equal the path that address() builds outside Windows.
 */
const socket = join(app.getPath('userData'), 'running-console');

async function leaveDeadSocket(): Promise<void> {
  // SIGKILL gives the child no chance to close its server, which would remove the socket file.
  const killed = spawn(process.execPath, [
    '-e',
    `require('net').createServer().listen(${JSON.stringify(socket)}, () => process.kill(process.pid, 'SIGKILL'))`,
  ]);
  await once(killed, 'exit');
  expect(existsSync(socket)).toBe(true);
}

test('a console that does not answer yet has its profile, too', async () => {
  await leaveDeadSocket();
  const starting = createServer();
  onTestFinished(() => void starting.close());
  // 20 ms falls within the 100 ms pause of isAnswered: its first call meets the dead socket, its
  // second the new server.
  setTimeout(() => {
    rmSync(socket);
    starting.listen(socket);
  }, 20);
  expect(await isOnlyInstance(vi.fn())).toBe(false);
});

test('a console has its profile alone, hears of later starts, and leaves nothing that keeps the next one out', async () => {
  await leaveDeadSocket();
  const [showWindow, another] = [vi.fn(), vi.fn()];
  expect(await isOnlyInstance(showWindow)).toBe(true);
  expect(await isOnlyInstance(another)).toBe(false);
  await expect.poll(() => showWindow).toHaveBeenCalledOnce();
  expect(another).not.toHaveBeenCalled();
});
