/*
 * Seals a payload so that only the holder of an RSA private key can read it, and opens it again.
 * The payload goes as JSON under a random content key, and that key under the public key. Opening
 * keeps a fixed order: version and algorithm, content key, ciphertext, JSON, then the payload's
 * own check, with separate messages that tell a wrong key from damaged data.
 */
import { constants, privateDecrypt, publicEncrypt, randomBytes } from 'node:crypto';
import { membersOf } from '../core/checks';
import { seal, unseal } from '../secrets/seal';
import { explained } from './explained';
import { computeKeyId } from './key-pair';
import { validatePayload, type SyncPayload } from './payload';

const ENVELOPE_VERSION = 1;
const ENVELOPE_ALG = 'RSA-OAEP-SHA256+A256GCM';
const CEK_BYTES = 32;

/** Base64 texts: a value under a content key that only the holder of the private key unwraps. */
interface HybridBox {
  iv: string;
  tag: string;
  cek: string;
  ct: string;
}

/** The whole content of the storage object. Other desktops read it: the form is fixed. */
export interface SyncEnvelope extends HybridBox {
  v: number;
  keyId: string;
  alg: string;
}

/**
 * Sealing and opening must name the same hash. Node would take SHA-1 if oaepHash were left out,
 * and existing envelopes would no longer open.
 */
const oaep = (key: string) => ({ key, padding: constants.RSA_PKCS1_OAEP_PADDING, oaepHash: 'sha256' });
const fromBase64 = (text: string) => Buffer.from(text, 'base64');

function hybridSeal(value: unknown, publicPem: string): HybridBox {
  // RSA-OAEP takes only a few bytes, at most 190 with a 2048-bit key and SHA-256, so it wraps this
  // key instead of the payload.
  const contentKey = randomBytes(CEK_BYTES);
  const { iv, tag, ciphertext } = seal(Buffer.from(JSON.stringify(value)), contentKey);
  return {
    iv: iv.toString('base64'),
    tag: tag.toString('base64'),
    cek: publicEncrypt(oaep(publicPem), contentKey).toString('base64'),
    ct: ciphertext.toString('base64'),
  };
}

function unwrapContentKey(cek: string, privatePem: string): Buffer {
  const contentKey = privateDecrypt(oaep(privatePem), fromBase64(cek));
  // Thrown inside explained, so the operator reads of a mismatched key and the length stays in the
  // cause.
  if (contentKey.length !== CEK_BYTES) throw new Error(`${contentKey.length} bytes`);
  return contentKey;
}

function hybridOpen({ iv, tag, cek, ct }: HybridBox, privatePem: string): unknown {
  const contentKey = explained('信封解密失败：私钥与云端数据不匹配，或数据已损坏', () =>
    unwrapContentKey(cek, privatePem),
  );
  const plaintext = explained('信封完整性校验失败：云端数据已损坏', () =>
    unseal({ iv: fromBase64(iv), tag: fromBase64(tag), ciphertext: fromBase64(ct) }, contentKey),
  );
  return explained('信封内容不是有效的 JSON 数据', () => JSON.parse(plaintext.toString()));
}

export const buildEnvelope = (payload: SyncPayload, publicPem: string): SyncEnvelope => ({
  v: ENVELOPE_VERSION,
  keyId: computeKeyId(publicPem),
  alg: ENVELOPE_ALG,
  ...hybridSeal(payload, publicPem),
});

/** Enough to trust its key id; whether it opens is seen when it is opened. */
export function isEnvelopeShape(value: unknown): value is SyncEnvelope {
  // The iv and tag are not looked at here; if one is missing, hybridOpen fails with its integrity
  // message.
  const { v, keyId, alg, ct, cek } = membersOf(value);
  return (
    Number.isInteger(v) &&
    Boolean(keyId) &&
    [keyId, alg, ct, cek].every((member) => typeof member === 'string')
  );
}

export function openEnvelope(envelope: SyncEnvelope, privatePem: string): SyncPayload {
  if (envelope.v !== ENVELOPE_VERSION)
    throw new Error(`信封格式版本不兼容（v=${envelope.v}），请升级主控程序`);
  if (envelope.alg !== ENVELOPE_ALG) throw new Error(`不支持的信封算法: ${envelope.alg}`);
  return validatePayload(hybridOpen(envelope, privatePem));
}
