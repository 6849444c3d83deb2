import { generateKeyPair } from 'node:crypto';
import { promisify } from 'node:util';
import { inTurn } from '../core/in-turn';

export interface KeyPair {
  /** SubjectPublicKeyInfo, DER. */
  publicKey: Buffer;
  /** PKCS#1, PEM. */
  privateKey: string;
}

const MODULUS_LENGTH = 4096;
// A pair keeps one processor busy for up to seconds; several at once would slow everything else down.
const oneAtATime = inTurn();

const generate = (modulusLength: number): Promise<KeyPair> =>
  oneAtATime(() =>
    promisify(generateKeyPair)('rsa', {
      modulusLength,
      publicKeyEncoding: { type: 'spki', format: 'der' },
      privateKeyEncoding: { type: 'pkcs1', format: 'pem' },
    }),
  );

let prepared: Promise<KeyPair> | null = null;

/** Begins the pair that the program needs at every start, while the rest of the start goes on. */
export function prepareKeyPair(): void {
  prepared ??= generate(MODULUS_LENGTH);
}

export function newKeyPair(modulusLength = MODULUS_LENGTH): Promise<KeyPair> {
  if (!prepared || modulusLength !== MODULUS_LENGTH) return generate(modulusLength);
  const pair = prepared;
  prepared = null;
  return pair;
}
