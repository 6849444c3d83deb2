import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { getMasterKey } from './master-key';
import { decrypt, encrypt } from './seal';

export const sealText = (value: string, key: Buffer) => encrypt(Buffer.from(value), key).toString('base64');

/** The form in which a secret is stored: sealed while encryption is on, else as it is. */
export function enc(value: string): string {
  const key = getMasterKey();
  return key ? sealText(value, key) : value;
}

/** The secret behind its stored form; null when that does not open. */
export function dec(value: string): string | null {
  const key = getMasterKey();
  if (!key) return value;
  try {
    return decrypt(Buffer.from(value, 'base64'), key).toString();
  } catch (error) {
    logger.error('数据解密失败', messageOf(error));
    return null;
  }
}
