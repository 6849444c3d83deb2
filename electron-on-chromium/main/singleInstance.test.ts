/*
 * Checks that a lock held by a running process is respected, and that it can be taken once that
 * process is killed but still listed as a zombie. A real child process plays the holder, its
 * identity is written into the lock by hand, and a temporary folder serves as the profile.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { setPath } from './paths';
import { identityOf, lockInstance } from './singleInstance';

test.runIf(process.platform === 'linux')(
  'a killed holder loses the lock before its parent has collected it',
  async () => {
    const profile = mkdtempSync(join(tmpdir(), 'electron-on-chromium-'));
    setPath('userData', profile);
    const parent = spawn('sh', ['-c', 'sleep 60 & echo $!; exec sleep 60']);
    onTestFinished(() => {
      parent.kill();
      rmSync(profile, { recursive: true });
    });
    const holder = Number(String(await once(parent.stdout, 'data')));
    // The shell would collect it; the program that takes the shell's place does not.
    await expect.poll(() => readFileSync(`/proc/${parent.pid}/comm`, 'utf8')).toBe('sleep\n');
    writeFileSync(join(profile, 'instance-lock'), identityOf(holder));
    expect(lockInstance({}, () => {})).toBe(false);

    process.kill(holder, 'SIGKILL');
    // In the stat file the state letter follows the bracketed program name, and Z marks a zombie.
    await expect.poll(() => readFileSync(`/proc/${holder}/stat`, 'utf8')).toContain(') Z ');
    expect(lockInstance({}, () => {})).toBe(true);
  },
);
