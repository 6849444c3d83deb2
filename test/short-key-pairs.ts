import { generateKeyPair } from 'node:crypto';
import { promisify } from 'node:util';
import type { KeyPair } from '../main/certificate/key-pair';

const POOL = 5;
const made: Promise<KeyPair>[] = [];
let asked = 0;

const generate = (): Promise<KeyPair> =>
  promisify(generateKeyPair)('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'der' },
    privateKeyEncoding: { type: 'pkcs1', format: 'pem' },
  });

/**
 * A few short pairs that serve a whole test file in turn; new ones of full length take seconds each.
 * `vi.mock('../certificate/key-pair', () => import('../../test/short-key-pairs'))`
 */
export const newKeyPair = () => (made[asked++ % POOL] ??= generate());
