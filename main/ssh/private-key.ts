import { createPrivateKey, type KeyObject } from 'node:crypto';
import type { utils } from 'ssh2';

const field = (value: string | Buffer) => {
  const bytes = Buffer.from(value as string);
  const length = Buffer.alloc(4);
  length.writeUInt32BE(bytes.length);
  return Buffer.concat([length, bytes]);
};

/** An Ed25519 key as OpenSSH writes it, the only form in which the client reads one. */
function inOpenSshFormat(key: KeyObject): string {
  const { d = '', x = '' } = key.export({ format: 'jwk' });
  const [secret, point] = [d, x].map((value) => Buffer.from(value, 'base64url')) as [Buffer, Buffer];
  const publicPart = Buffer.concat([field('ssh-ed25519'), field(point)]);
  const check = Buffer.alloc(8);
  const privatePart = Buffer.concat([check, publicPart, field(Buffer.concat([secret, point])), field('')]);
  const padding = Buffer.from([1, 2, 3, 4, 5, 6, 7]).subarray(0, -privatePart.length & 7);
  const file = Buffer.concat([
    Buffer.from('openssh-key-v1\0'),
    ...['none', 'none', ''].map(field),
    Buffer.from([0, 0, 0, 1]),
    field(publicPart),
    field(Buffer.concat([privatePart, padding])),
  ]);
  return `-----BEGIN OPENSSH PRIVATE KEY-----\n${file.toString('base64')}\n-----END OPENSSH PRIVATE KEY-----`;
}

/** The client reads the forms that belong to one algorithm, and not the common one, which OpenSSL writes. */
function converted(text: string): string | undefined {
  try {
    const key = createPrivateKey(text);
    if (key.asymmetricKeyType === 'ed25519') return inOpenSshFormat(key);
    const type = key.asymmetricKeyType === 'ec' ? 'sec1' : 'pkcs1';
    return key.export({ type, format: 'pem' }) as string;
  } catch {
    return undefined;
  }
}

/** Returns a private key as the client reads it; throws with what to do about one that cannot be used. */
export function usablePrivateKey(text: string, parse: typeof utils.parseKey): string {
  const key = parse(text);
  if (!(key instanceof Error)) {
    if (key.isPrivateKey()) return text;
    throw new Error('私钥无法使用（填写的是公钥）');
  }
  if (text.startsWith('PuTTY-User-Key-File-'))
    throw new Error(
      '无法读取这种 PuTTY 私钥：请在 PuTTYgen 中打开，清空口令，再用 Conversions → Export OpenSSH key 导出后使用',
    );
  if (/ENCRYPTED/.test(text) || /passphrase/.test(key.message))
    throw new Error('私钥设有口令，控制台无法使用：请用 ssh-keygen -p 去掉口令，或换用没有口令的私钥');
  const usable = converted(text);
  if (!usable) throw new Error(`私钥无法使用（${key.message}）`, { cause: key });
  return usable;
}
