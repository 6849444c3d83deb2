import { createHash, createPrivateKey, createPublicKey, type KeyObject } from 'node:crypto';
import { newKeyPair } from '../certificate/key-pair';

/** Whoever holds the private key reads what the primary publishes. */
export interface RsaKeyPair {
  /** SubjectPublicKeyInfo, PEM. */
  publicPem: string;
  /** PKCS#8, PEM. */
  privatePem: string;
  /** Names the pair in everything that was sealed for it. */
  keyId: string;
}

const sha256 = (data: string | Buffer) => createHash('sha256').update(data).digest('hex');

const computeKeyIdFromObject = (publicKey: KeyObject) =>
  sha256(publicKey.export({ type: 'spki', format: 'der' })).slice(0, 32);

export const computeKeyId = (publicPem: string) => computeKeyIdFromObject(createPublicKey(publicPem));

export async function generateRsaKeyPair(): Promise<RsaKeyPair> {
  const pair = await newKeyPair();
  const publicKey = createPublicKey({ key: pair.publicKey, type: 'spki', format: 'der' });
  return {
    publicPem: publicKey.export({ type: 'spki', format: 'pem' }) as string,
    privatePem: createPrivateKey(pair.privateKey).export({ type: 'pkcs8', format: 'pem' }) as string,
    keyId: computeKeyIdFromObject(publicKey),
  };
}

/** The same for the same certificate, however its lines end. */
export const fingerprintPem = (pem: string) => sha256(pem.replaceAll('\r\n', '\n').trim());
