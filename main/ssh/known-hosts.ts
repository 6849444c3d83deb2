import { createHash, createHmac } from 'node:crypto';
import { appendLine, dataPath, readLines } from '../core/files';
import { logger } from '../core/logger';

interface KnownKey {
  /** Where it stands in the file, counted from 1. */
  line: number;
  revoked: boolean;
  type: string;
  /** Base64. */
  key: string;
}

/** An ordinary OpenSSH known_hosts file: `ssh-keygen` reads and edits it as well. */
export const knownHostsPath = () => dataPath('known_hosts');

/** How the file names a host. */
const placeOf = (host: string, port: number) =>
  port === 22 ? host.toLowerCase() : `[${host.toLowerCase()}]:${port}`;

const fingerprintOf = (key: Buffer) =>
  `SHA256:${createHash('sha256').update(key).digest('base64').replace(/=+$/, '')}`;

/** A host key begins with the length and the text of its type. */
const typeOf = (key: Buffer) => key.toString('latin1', 4, 4 + key.readUInt32BE(0));

function matches(pattern: string, place: string): boolean {
  const expression = pattern
    .replace(/[.+^${}()|[\]\\]/g, '\\$&')
    .replaceAll('*', '.*')
    .replaceAll('?', '.');
  return new RegExp(`^${expression}$`, 'i').test(place);
}

function names(hosts: string, place: string): boolean {
  if (hosts.startsWith('|1|')) {
    const [salt = '', hash] = hosts.slice(3).split('|');
    return createHmac('sha1', Buffer.from(salt, 'base64')).update(place).digest('base64') === hash;
  }
  const patterns = hosts.split(',');
  return (
    patterns.some((pattern) => matches(pattern, place)) &&
    !patterns.some((pattern) => pattern.startsWith('!') && matches(pattern.slice(1), place))
  );
}

function keysOf(place: string): KnownKey[] {
  return readLines(knownHostsPath()).flatMap((text, index) => {
    const words = text.trim().split(/\s+/);
    const marker = words[0]?.startsWith('@') ? words.shift() : undefined;
    const [hosts, type, key] = words;
    if (!hosts || !type || !key || hosts.startsWith('#') || marker === '@cert-authority') return [];
    return names(hosts, place) ? [{ line: index + 1, revoked: marker === '@revoked', type, key }] : [];
  });
}

/** The types of the keys that a host is known by. */
export const knownKeyTypes = (host: string, port: number) =>
  keysOf(placeOf(host, port)).map(({ type }) => type);

function remember(place: string, key: Buffer): void {
  appendLine(knownHostsPath(), `${place} ${typeOf(key)} ${key.toString('base64')}`);
  logger.info('SSH主机密钥', `首次连接 ${place}，已记录其密钥 ${fingerprintOf(key)}`);
}

/** A host's first key is written down; from then on the host must show one that is known, else this throws. */
export function checkHostKey(host: string, port: number, key: Buffer): void {
  const place = placeOf(host, port);
  const known = keysOf(place);
  const shown = key.toString('base64');
  const same = known.filter((entry) => entry.key === shown);
  if (same.some(({ revoked }) => revoked))
    throw new Error(`主机 ${place} 的密钥 ${fingerprintOf(key)} 已被吊销，连接已中止`);
  if (same.length) return;

  // A full disk may have cut a line off, which then holds the beginning of the key.
  const former = known.filter((entry) => !entry.revoked && !shown.startsWith(entry.key));
  if (!former.length) return remember(place, key);
  const fingerprints = former.map((entry) => fingerprintOf(Buffer.from(entry.key, 'base64')));
  throw new Error(
    `主机 ${place} 的密钥已改变，连接已中止，未发送任何凭据。` +
      `原指纹: ${fingerprints.join('、')}；新指纹: ${fingerprintOf(key)}。` +
      `如果确认服务器更换过密钥，请删除 ${knownHostsPath()} 的第 ${former.map(({ line }) => line).join('、')} 行后重试`,
  );
}
