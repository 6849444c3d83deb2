/*
 * Checks the sync envelope, the password-protected bundle and the payload. Envelopes and bundles
 * written by the code under test are read with bare Web Crypto or Node primitives, and an envelope
 * made with such primitives is opened by it, so the wire formats are pinned and not just the round
 * trip. One key pair, one payload and one bundle content are built when the module loads and
 * shared; tests that need a defect spread them into a changed copy.
 */
import { createDecipheriv, generateKeyPairSync, scryptSync, webcrypto } from 'node:crypto';
import { expect, test, vi } from 'vitest';
import { buildBundle, parseBundle, type SyncBundleContent } from './bundle';
import { buildEnvelope, openEnvelope, type SyncEnvelope } from './envelope';
import { computeKeyId, fingerprintPem } from './key-pair';
import { buildPayload, validatePayload, type SyncPayload } from './payload';

vi.mock('electron', () => import('../../test/electron-stub'));

const { subtle } = webcrypto;
const OAEP = { name: 'RSA-OAEP', hash: 'SHA-256' };

const newPair = () =>
  generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
const pair = newPair();
/**
 * Nothing here parses these texts as certificates or keys: the payload checks look at the PEM form
 * and hash the text, so a label around a tiny body will do.
 */
const pem = (name: string) => `-----BEGIN ${name}-----\nTQ==\n-----END ${name}-----\n`;
/**
 * Strips the BEGIN and END lines; the line breaks may stay, because Node's base64 decoder skips
 * white space.
 */
const derOf = (text: string) => Buffer.from(text.replace(/-----[^-]+-----/g, ''), 'base64');
const base64 = (bytes: ArrayBuffer | Uint8Array) => Buffer.from(bytes as Uint8Array).toString('base64');
const bytes = (text: string) => Buffer.from(text, 'base64');

/**
 * The remark is outside ASCII, so a slip between characters and bytes shows up in the encryption
 * tests.
 */
const node = {
  id: 7,
  type: '1',
  address: '10.0.0.7:3008',
  remark: '北京',
  version: '',
  updatedAt: '',
} as const;
/**
 * Built by buildPayload, not written out, so that the CA fingerprint fits the certificate. Rows
 * further down rely on that when they replace one of the two.
 */
const payload = buildPayload({
  seq: 3,
  caCert: pem('CERTIFICATE'),
  syncCert: pem('CERTIFICATE'),
  syncKey: pem('RSA PRIVATE KEY'),
  nodes: [node],
  l2: { host: 'l2.example', mtlsPort: 19654, agentPort: 19655 },
  cloudCredential: { type: 'webdav', config: { url: 'https://dav.example', username: 'a', password: 'b' } },
});
const content: SyncBundleContent = {
  v: 1,
  exportedAt: '2026-12-01T00:00:00.000Z',
  keyId: computeKeyId(pair.publicKey),
  rsaPrivateKey: pair.privateKey,
  payload,
  cloud: { type: 's3', config: { bucket: 'fleet' }, path: 'kvr-sync/master.dat' },
};

test('another implementation reads the envelope', async () => {
  // The trip through JSON leaves just what a reader gets from the stored text.
  const { v, keyId, alg, iv, tag, cek, ct } = JSON.parse(
    JSON.stringify(buildEnvelope(payload, pair.publicKey)),
  ) as SyncEnvelope;
  // The key id is the SHA-256 of the public key in DER form, cut to its first 32 hex digits, which
  // are 16 of the 32 bytes.
  const digest = Buffer.from(await subtle.digest('SHA-256', derOf(pair.publicKey)));
  expect({ v, keyId, alg }).toEqual({
    v: 1,
    keyId: digest.toString('hex').slice(0, 32),
    alg: 'RSA-OAEP-SHA256+A256GCM',
  });
  expect([iv, tag].map((field) => bytes(field).length)).toEqual([12, 16]);

  const unwrapping = await subtle.importKey('pkcs8', derOf(pair.privateKey), OAEP, false, ['decrypt']);
  const contentKey = await subtle.decrypt(OAEP, unwrapping, bytes(cek));
  const opening = await subtle.importKey('raw', contentKey, 'AES-GCM', false, ['decrypt']);
  // Web Crypto wants the GCM tag behind the ciphertext, while the envelope keeps the two apart. In
  // any other order decryption would fail.
  const sealed = Buffer.concat([bytes(ct), bytes(tag)]);
  const plaintext = await subtle.decrypt({ name: 'AES-GCM', iv: bytes(iv) }, opening, sealed);
  // Compared as text, so the order of the members and the lack of indentation count too.
  expect(Buffer.from(plaintext).toString()).toBe(JSON.stringify(payload));
});

test('an envelope of another implementation opens', async () => {
  const wrapping = await subtle.importKey('spki', derOf(pair.publicKey), OAEP, false, ['encrypt']);
  const contentKey = webcrypto.getRandomValues(new Uint8Array(32));
  const sealing = await subtle.importKey('raw', contentKey, 'AES-GCM', false, ['encrypt']);
  const iv = webcrypto.getRandomValues(new Uint8Array(12));
  // Indented on purpose: opening may depend on the parsed value but not on the exact text.
  const text = JSON.stringify(payload, null, 2);
  // The result ends in the 16 tag bytes, which the two slices below cut off into a member of their
  // own.
  const sealed = await subtle.encrypt({ name: 'AES-GCM', iv }, sealing, Buffer.from(text));
  // The key id does not belong to the pair, yet the envelope has to open: the private key decides,
  // not the name.
  const envelope = {
    ct: base64(sealed.slice(0, -16)),
    tag: base64(sealed.slice(-16)),
    cek: base64(await subtle.encrypt(OAEP, wrapping, contentKey)),
    iv: base64(iv),
    alg: 'RSA-OAEP-SHA256+A256GCM',
    keyId: 'any',
    v: 1,
  };
  expect(openEnvelope(envelope, pair.privateKey)).toEqual(payload);
});

// Each function gets a valid envelope and returns the members to replace in it. In the last row 12
// base64 characters leave 9 of the 16 tag bytes.
test.each<[string, (envelope: SyncEnvelope) => Partial<SyncEnvelope>, string]>([
  ['of a later version', () => ({ v: 2 }), '信封格式版本不兼容（v=2），请升级主控程序'],
  ['of another cipher', () => ({ alg: 'ROT13' }), '不支持的信封算法: ROT13'],
  [
    'for another key',
    () => buildEnvelope(payload, newPair().publicKey),
    '信封解密失败：私钥与云端数据不匹配，或数据已损坏',
  ],
  [
    'altered in one byte',
    ({ ct }) => ({ ct: base64(bytes(ct).fill(0, 9, 10)) }),
    '信封完整性校验失败：云端数据已损坏',
  ],
  ['with half a tag', ({ tag }) => ({ tag: tag.slice(0, 12) }), '信封完整性校验失败：云端数据已损坏'],
])('refuses an envelope %s', (_, change, message) => {
  const envelope = buildEnvelope(payload, pair.publicKey);
  const changed = { ...envelope, ...change(envelope) };
  // An Error object makes toThrow compare the whole message; a plain string would accept any
  // message that contains it.
  expect(() => openEnvelope(changed, pair.privateKey)).toThrow(new Error(message));
});

test('another implementation reads the bundle', async () => {
  // The Chinese characters pin UTF-8 as the encoding of the password before key derivation.
  const text = await buildBundle(content, '口令 correct');
  // Two lines make up a bundle, the magic and the JSON. That nothing is left over also rules out a
  // line break at the end.
  const [magic, line, ...more] = text.split('\n');
  expect([magic, more]).toEqual(['KVRSYNCB1', []]);
  const { v, kdf, cipher, iv, tag, ct } = JSON.parse(line!);
  expect({ v, kdf, cipher }).toEqual({
    v: 1,
    kdf: { name: 'scrypt', N: 32768, r: 8, p: 1, salt: expect.any(String), keyLen: 32 },
    cipher: 'A256GCM',
  });
  // scrypt needs about 128 * N * r bytes, here 128 * 32768 * 8 = 32 MiB plus a little. That
  // exceeds Node's default limit, hence 64 MiB.
  const cost = { N: 32768, r: 8, p: 1, maxmem: 2 ** 26 };
  const key = scryptSync(Buffer.from('口令 correct', 'utf8'), bytes(kdf.salt), 32, cost);
  const decipher = createDecipheriv('aes-256-gcm', key, bytes(iv)).setAuthTag(bytes(tag));
  // final() throws when the tag does not fit, so the comparison is reached only with authentic
  // text.
  expect(decipher.update(ct, 'base64', 'utf8') + decipher.final('utf8')).toBe(JSON.stringify(content));
});

test('a bundle opens with its password, also after a transfer that changed its line end', async () => {
  const text = await buildBundle(content, 'correct horse');
  // A string pattern replaces the first match alone, which is the break between magic and JSON.
  expect(await parseBundle(text.replace('\n', '\r\n'), 'correct horse')).toEqual(content);

  // Rewrites members of the kdf object inside the finished text. The match may stop at the first
  // closing brace because that object holds no other.
  const kdf = (change: object) =>
    text.replace(
      /"kdf":(\{.*?\})/,
      (_, given) => `"kdf":${JSON.stringify({ ...JSON.parse(given), ...change })}`,
    );
  await expect(parseBundle(text, 'wrong')).rejects.toThrow('密码错误或文件已损坏');
  await expect(parseBundle(text.replace('B1', 'B2'), 'x')).rejects.toThrow(
    '不是有效的协同文件（魔数不匹配）',
  );
  // 99 characters keep the magic line whole and break off within the JSON, so the structure is at
  // fault and not the magic.
  await expect(parseBundle(text.slice(0, 99), 'x')).rejects.toThrow('协同文件结构损坏');
  await expect(parseBundle(kdf({ name: 'md5' }), 'x')).rejects.toThrow('不支持的 KDF 算法: md5');
  await expect(parseBundle(kdf({ N: 2 ** 23 }), 'x')).rejects.toThrow('文件 KDF 参数非法（可能已损坏）');
  // Within the bounds, but more than this machine is made to give.
  await expect(parseBundle(kdf({ N: 2 ** 22 }), 'x')).rejects.toThrow(/memory/i);
});

// The first password is both too short and all digits and gets the length message, so length is
// checked first. The second has 7 characters, one too few.
test.each([
  ['1234', '口令长度至少 8 位'],
  ['letters', '口令长度至少 8 位'],
  ['12345678', '口令不能为纯数字'],
])('refuses to protect a bundle with %s', async (password, message) => {
  await expect(buildBundle(content, password)).rejects.toThrow(message);
});

test('a fingerprint does not depend on line ends', () => {
  const text = pem('CERTIFICATE');
  // The changed text differs in each line break and has one more at its end; both must vanish
  // before hashing.
  expect(fingerprintPem(text.replaceAll('\n', '\r\n') + '\r\n')).toBe(fingerprintPem(text));
});

// Each row replaces one top-level member of a valid payload. The other CA certificate passes as
// PEM and fails only against the fingerprint of the first. An address of 256 characters is one too
// long, and the node index in a message counts from 0.
test.each<[object, string]>([
  [{ v: 2 }, '不支持的载荷版本 v=2，请升级主控程序'],
  [{ seq: 0 }, '载荷 seq 非法'],
  [{ syncKey: 'none' }, '载荷字段 syncKey 不是有效的 PEM'],
  [{ caCert: pem('OTHER') }, '载荷 CA 指纹与 CA 证书不匹配'],
  [{ nodes: {} }, '载荷 nodes 不是数组'],
  [{ nodes: [node, { ...node, id: 1.5 }] }, 'nodes[1].id 非法'],
  [{ nodes: [{ ...node, type: '5' }] }, 'nodes[0].type 非法'],
  [{ nodes: [{ ...node, address: 'a'.repeat(256) }] }, 'nodes[0].address 非法'],
  [{ l2: { host: '', mtlsPort: 1, agentPort: 1 } }, '载荷 l2.host 非法'],
  [{ l2: { host: 'a', mtlsPort: '1', agentPort: 1 } }, '载荷 l2 端口非法'],
  [{ cloudCredential: { type: 'ftp', config: {} } }, '载荷云凭据类型非法'],
  [{ cloudCredential: { type: 's3' } }, '载荷云凭据配置非法'],
])('refuses a payload with %j', (change, message) => {
  expect(() => validatePayload({ ...payload, ...change })).toThrow(new Error(message));
});

test('a payload keeps what only a later version knows', () => {
  // The unknown top-level member has to survive, while the id '7' and the type 1 come back in
  // their usual forms, 7 and '1'.
  const later = {
    ...payload,
    news: true,
    nodes: [{ id: '7', type: 1, address: node.address, remark: '北京' }],
  };
  expect(validatePayload(later)).toEqual({ ...payload, news: true } as SyncPayload);
});
