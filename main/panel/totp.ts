import { createHmac } from 'node:crypto';

const BASE32 = 'ABCDEFGHIJKLMNOPQRSTUVWXYZ234567';
const STEP_MS = 30_000;
const DIGITS = 6;

/** Skips padding, blanks and whatever else the alphabet lacks, and drops the bits after the last whole byte. */
function base32Decode(text: string): Buffer {
  const bits = [...text.toUpperCase()]
    .filter((letter) => BASE32.includes(letter))
    .map((letter) => BASE32.indexOf(letter).toString(2).padStart(5, '0'))
    .join('');
  return Buffer.from((bits.match(/.{8}/g) ?? []).map((byte) => parseInt(byte, 2)));
}

/** The one-time code of RFC 6238. */
export function totp(secret: string, now = Date.now()): string {
  const counter = Buffer.alloc(8);
  counter.writeBigUInt64BE(BigInt(Math.floor(now / STEP_MS)));
  const digest = createHmac('sha1', base32Decode(secret)).update(counter).digest();
  const code = digest.readUInt32BE(digest.at(-1)! & 0x0f) & 0x7fffffff;
  return String(code % 10 ** DIGITS).padStart(DIGITS, '0');
}
