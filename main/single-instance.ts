import { createHash } from 'node:crypto';
import { mkdirSync, renameSync, rmSync } from 'node:fs';
import { connect, createServer } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { app } from 'electron';

const isWindows = process.platform === 'win32';

/** Where the console of this profile answers. A file with its process id would outlive it, and the id find a new owner. */
function address(): string {
  const profile = app.getPath('userData');
  if (!isWindows) return join(profile, 'running-console');
  return `\\\\.\\pipe\\kivoran-${createHash('sha256').update(profile.toLowerCase()).digest('hex')}`;
}

const answerAt = (path: string, onSecondStart: () => void) =>
  new Promise<boolean>((resolve) => {
    const server = createServer((caller) => {
      caller.destroy();
      onSecondStart();
    });
    server.on('error', () => resolve(false));
    server.listen(path, () => {
      process.once('exit', () => server.close());
      resolve(true);
    });
    server.unref();
  });

const answersNow = (path: string) =>
  new Promise<boolean>((resolve) => {
    const call = connect(path, () => {
      call.destroy();
      resolve(true);
    });
    call.on('error', () => resolve(false));
  });

/** Asks twice: another start has its socket a moment before it answers there. */
const isAnswered = async (path: string) =>
  (await answersNow(path)) || (await pause(100).then(() => answersNow(path)));

/** Removes the socket that a killed console has left, but none that another start has opened meanwhile. */
async function removeDead(path: string): Promise<void> {
  const aside = `${path}.${process.pid}`;
  try {
    renameSync(path, aside);
  } catch {
    return;
  }
  if (await isAnswered(aside)) renameSync(aside, path);
  else rmSync(aside);
}

/**
 * Whether no other console runs on this profile. One that does is told of this start. Electron's own lock does not see
 * a console whose windows Chromium draws, nor the other way round.
 */
export async function isOnlyInstance(onSecondStart: () => void): Promise<boolean> {
  mkdirSync(app.getPath('userData'), { recursive: true });
  const path = address();
  if (await answerAt(path, onSecondStart)) return true;
  if (await isAnswered(path)) return false;
  if (!isWindows) await removeDead(path);
  // Where no console can answer, as on a drive without sockets, none keeps this one from starting.
  return (await answerAt(path, onSecondStart)) || !(await isAnswered(path));
}
