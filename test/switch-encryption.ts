/*
 * Seeds 300 encrypted credentials when the table is empty, prints one line with the encryption
 * state and the number of secrets that decrypt as expected, and then switches encryption as CHANGE
 * asks. The report precedes the switch, so it takes another run on the same data to see what an
 * interrupted switch left.
 */
import fs from 'node:fs';
import { syncBuiltinESMExports } from 'node:module';
import { database } from '../main/core/database';
import { disableEncryption, enableEncryption } from '../main/safe/switch';
import { checkStatus } from '../main/secrets/master-key';
import { dec, enc } from '../main/secrets/secrets';

/** Says whether encryption is on and the secrets are readable, then switches it, and dies on the way when asked to. */
const { CHANGE, DIES_AT } = process.env;
const PASSWORD = 'recovery';
const SECRETS = 300;
const secret = (number: number) => `{"password":"secret ${number}"}`;
const ignore = () => {};

/**
 * Counts the three operations together: with 3, two calls go through and the process is killed
 * just before the third.
 */
function dieBeforeFileOperation(number: number): void {
  let count = 0;
  for (const name of ['openSync', 'fsyncSync', 'renameSync'] as const) {
    const operation = fs[name] as (...args: unknown[]) => unknown;
    Object.assign(fs, {
      [name]: (...args: unknown[]) => {
        if (++count === number) process.kill(process.pid, 'SIGKILL');
        return operation(...args);
      },
    });
  }
  // Without this, modules that import these functions by name would keep calling the originals.
  syncBuiltinESMExports();
}

await database.init();
if (!database.findAll('credentials').length) {
  const times = { createdAt: '', updatedAt: '' };
  const config = (number: number) => ({ name: '', type: 'ssh', config: enc(secret(number)), ...times });
  database.batchInsert(
    'credentials',
    Array.from({ length: SECRETS }, (_, number) => config(number)),
  );
}
const status = checkStatus();
const stored = database.findAll<{ config: string }>('credentials').map(({ config }) => dec(config));
const readable = stored.filter((config, number) => config === secret(number)).length;
console.log(`${status === null ? 'off' : status ? 'on' : 'locked'}, ${readable} of ${SECRETS} readable`);

// Without DIES_AT this is NaN, which equals no count, so the switch runs to its end.
dieBeforeFileOperation(Number(DIES_AT));
const isOn = status !== null;
if (CHANGE === 'enable' && !isOn) await enableEncryption(PASSWORD, ignore, ignore);
if (CHANGE === 'password' && isOn) await disableEncryption(CHANGE, PASSWORD, ignore, ignore);
