import {
  constants,
  createCipheriv,
  createPublicKey,
  publicEncrypt,
  randomBytes,
  type KeyObject,
} from 'node:crypto';
import type { CookieJar } from './cookie-jar';

const PEM_HEADER = '-----BEGIN PUBLIC KEY-----';

/** The panel sends its key as PEM, or as base64 of the PEM. */
function parsePublicKey(cookie: string): KeyObject | null {
  try {
    const text = decodeURIComponent(cookie);
    const pem = text.includes(PEM_HEADER) ? text : Buffer.from(text, 'base64').toString();
    return pem.includes(PEM_HEADER) ? createPublicKey(pem) : null;
  } catch {
    return null;
  }
}

export function extractPublicKey(jar: CookieJar): KeyObject {
  const cookie = jar.get('panel_public_key');
  if (!cookie) throw new Error('面板未下发公钥（panel_public_key），请确认地址与端口');
  const key = parsePublicKey(cookie);
  if (!key) throw new Error('面板公钥格式异常');
  return key;
}

/** The password under a fresh AES key, and that key under the panel's RSA key: `key:iv:password`, each in base64. */
export function encryptPassword(password: string, publicKey: KeyObject): string {
  const [key, iv] = [randomBytes(16), randomBytes(16)];
  const cipher = createCipheriv('aes-128-cbc', key, iv);
  return [
    publicEncrypt({ key: publicKey, padding: constants.RSA_PKCS1_PADDING }, key),
    iv,
    Buffer.concat([cipher.update(password, 'utf8'), cipher.final()]),
  ]
    .map((part) => part.toString('base64'))
    .join(':');
}
