import { pbkdf2, pbkdf2Sync, randomBytes } from 'node:crypto';
import { promisify } from 'node:util';
import { database } from '../core/database';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { getMachineUUID } from './machine';
import { decrypt, encrypt } from './seal';

/**
 * One master key seals every secret. It is stored only sealed itself: for this machine in `crypto:c1`, so that
 * nothing is asked day by day, and for the recovery password in `crypto:c2`, so that the data survive a move.
 * The presence of `crypto:salt`, the salt of the password, means that encryption is on.
 */
const SALT = 'crypto:salt';
const FOR_MACHINE = 'crypto:c1';
const FOR_PASSWORD = 'crypto:c2';

const ITERATIONS = 72937;
const KEY_LEN = 32;
const UUID_SALT = 'abq-kite-morsel-w7';

const derivePasswordKey = (password: string, salt: Uint8Array) =>
  promisify(pbkdf2)(password, salt, ITERATIONS, KEY_LEN, 'sha256');

let knownMachineKey: Buffer | null = null;
let cachedKey: Buffer | null = null;

function machineKey(): Buffer {
  knownMachineKey ??= pbkdf2Sync(getMachineUUID(), UUID_SALT, ITERATIONS, KEY_LEN, 'sha256');
  return knownMachineKey;
}

function openMasterKey(sealed: string, key: Buffer, failed: string): Buffer {
  try {
    return decrypt(Buffer.from(sealed, 'base64'), key);
  } catch (error) {
    throw new Error(failed, { cause: error });
  }
}

export function clearCache(): void {
  cachedKey = null;
}

function unlock(): Buffer {
  try {
    const sealed = database.getConfig(FOR_MACHINE);
    if (!sealed) throw new Error('缺少加密数据 c1');
    cachedKey = openMasterKey(sealed, machineKey(), '当前设备无法解密数据，请使用恢复密钥');
    return cachedKey;
  } catch (error) {
    clearCache();
    throw error;
  }
}

/** Null while encryption is off; fails when this machine cannot unlock it. */
export function getMasterKey(): Buffer | null {
  if (cachedKey) return cachedKey;
  if (!database.getConfig(SALT)) return null;
  try {
    return unlock();
  } catch (error) {
    logger.error('主密钥解密失败', messageOf(error));
    throw error;
  }
}

/** Null: off. True: on, and this machine unlocks it. False: on, but only the recovery password helps. */
export function checkStatus(): boolean | null {
  if (!database.getConfig(SALT)) return null;
  try {
    unlock();
    return true;
  } catch {
    return false;
  }
}

/** A master key and the records that switch encryption on with it. They count once they are stored. */
export async function newEncryption(password: string) {
  const machine = machineKey();
  const salt = randomBytes(16);
  const passwordKey = await derivePasswordKey(password, salt);
  const masterKey = randomBytes(KEY_LEN);
  const records = {
    [SALT]: salt.toString('base64'),
    [FOR_MACHINE]: encrypt(masterKey, machine).toString('base64'),
    [FOR_PASSWORD]: encrypt(masterKey, passwordKey).toString('base64'),
  };
  return { masterKey, records };
}

/** The keys of those records: without them encryption is off. */
export const CRYPTO_KEYS = [SALT, FOR_MACHINE, FOR_PASSWORD];

/** Opens the master key with the recovery password and seals it anew for this machine. */
export async function recoverWithPassword(password: string): Promise<void> {
  const salt = database.getConfig(SALT);
  const sealed = database.getConfig(FOR_PASSWORD);
  if (!salt || !sealed) throw new Error('未找到加密数据');
  const passwordKey = await derivePasswordKey(password, Buffer.from(salt, 'base64'));
  const masterKey = openMasterKey(sealed, passwordKey, '恢复密钥不正确');
  database.setConfig(FOR_MACHINE, encrypt(masterKey, machineKey()).toString('base64'));
  cachedKey = masterKey;
}
