import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';

const IV_BYTES = 12;
const TAG_BYTES = 16;

export interface Sealed {
  iv: Buffer;
  ciphertext: Buffer;
  tag: Buffer;
}

/** AES-256-GCM with a fresh IV; only who has the key reads or changes it unnoticed. */
export function seal(plaintext: Uint8Array, key: Uint8Array): Sealed {
  const iv = randomBytes(IV_BYTES);
  const cipher = createCipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_BYTES });
  const ciphertext = Buffer.concat([cipher.update(plaintext), cipher.final()]);
  return { iv, ciphertext, tag: cipher.getAuthTag() };
}

/** Fails for another key and for anything altered. */
export function unseal({ iv, ciphertext, tag }: Sealed, key: Uint8Array): Buffer {
  const decipher = createDecipheriv('aes-256-gcm', key, iv, { authTagLength: TAG_BYTES });
  decipher.setAuthTag(tag);
  return Buffer.concat([decipher.update(ciphertext), decipher.final()]);
}

/** The sealed bytes in one piece: IV, ciphertext, tag. */
export function encrypt(plaintext: Uint8Array, key: Uint8Array): Buffer {
  const { iv, ciphertext, tag } = seal(plaintext, key);
  return Buffer.concat([iv, ciphertext, tag]);
}

export function decrypt(sealed: Buffer, key: Uint8Array): Buffer {
  if (sealed.length < IV_BYTES + TAG_BYTES) throw new Error('加密数据不完整');
  return unseal(
    {
      iv: sealed.subarray(0, IV_BYTES),
      ciphertext: sealed.subarray(IV_BYTES, -TAG_BYTES),
      tag: sealed.subarray(-TAG_BYTES),
    },
    key,
  );
}
