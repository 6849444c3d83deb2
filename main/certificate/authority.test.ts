import { execFileSync } from 'node:child_process';
import { X509Certificate } from 'node:crypto';
import { mkdirSync, readdirSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { dataPath } from '../core/files';
import { getCertExpiry } from './expiry';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('./key-pair', () => import('../../test/short-key-pairs'));

/** As the program finds things at its next start. */
async function start() {
  vi.resetModules();
  const { database } = await import('../core/database');
  await database.init();
  return { database, ...(await import('./authority')) };
}

const passHours = (hours: number) => vi.setSystemTime(Date.now() + hours * 3_600_000);

beforeEach(() => {
  rmSync(dataPath(), { recursive: true, force: true });
  vi.useFakeTimers({ toFake: ['Date'] });
});
afterEach(() => vi.useRealTimers());

function writtenFile(name: string, content: string): string {
  writeFileSync(dataPath(name), content);
  return dataPath(name);
}

/** Subject and extensions, in the order in which they stand there. */
function contentOf(pem: string): string[] {
  const text = execFileSync('openssl', ['x509', '-noout', '-text'], { input: pem, encoding: 'utf8' });
  const [, extensions] = /X509v3 extensions:([^]*?)Signature Algorithm/.exec(text)!;
  return [...new X509Certificate(pem).subject.split('\n'), ...extensions!.trim().split(/:?\s*\n\s*/)];
}

test('issues certificates that hold for their purpose and host', async () => {
  const { database, getClientCert, getNodeCert, signServerCert } = await start();
  const { caCert, cert, key } = await getClientCert();
  const ca = writtenFile('ca.pem', caCert);
  const verify = (pem: string, ...options: string[]) =>
    execFileSync('openssl', ['verify', '-CAfile', ca, ...options, writtenFile('leaf.pem', pem)], {
      stdio: 'pipe',
    });

  verify(cert, '-purpose', 'sslclient');
  expect(key).toMatch(/^-----BEGIN RSA PRIVATE KEY-----/);
  expect(contentOf(caCert)).toEqual([
    'CN=KVR Root CA',
    'O=KVR System',
    'X509v3 Basic Constraints',
    'CA:TRUE',
    'X509v3 Key Usage',
    'Digital Signature, Certificate Sign, CRL Sign',
  ]);
  expect(contentOf(cert)).toEqual([
    'CN=KVR Controller',
    'O=KVR System',
    'X509v3 Extended Key Usage',
    'TLS Web Client Authentication',
    'X509v3 Key Usage',
    'Digital Signature, Key Encipherment',
  ]);

  const hosts = [
    ['node.example.com:3008', 'node.example.com', '-verify_hostname'],
    ['10.0.0.7:3008', '10.0.0.7', '-verify_ip'],
    ['[2001:db8::7]:3008', '2001:db8::7', '-verify_ip'],
  ] as const;
  for (const [index, [address, host, option]] of hosts.entries()) {
    database.insert('nodes', { id: index + 1, type: '1', address });
    const { hostname, nodeCert } = await getNodeCert(index + 1);
    expect(hostname).toBe(host);
    verify(nodeCert, '-purpose', 'sslserver', option, host);
    expect(() => verify(nodeCert, option, option === '-verify_ip' ? '10.0.0.8' : 'example.com')).toThrow();
  }
  const { serverCert } = await signServerCert(' l2.example.com ');
  expect(contentOf(serverCert)).toEqual([
    'CN=Node L2',
    'O=KVR System',
    'X509v3 Basic Constraints',
    'CA:FALSE',
    'X509v3 Key Usage',
    'Digital Signature, Key Encipherment',
    'X509v3 Extended Key Usage',
    'TLS Web Server Authentication',
    'X509v3 Subject Alternative Name',
    'DNS:l2.example.com',
  ]);
});

test('keeps one authority for all callers and all starts', async () => {
  const first = await start();
  const [one, two] = await Promise.all([first.ensureCA(), first.getClientCert()]);
  expect(two.cert).toBe(one.client.cert);

  const second = await (await start()).ensureCA();
  expect(second.ca).toEqual(one.ca);
  expect(second.client.cert).not.toBe(one.client.cert);
});

test('an authority that cannot be written down is never used', async () => {
  const { database, ensureCA, regenerateCA } = await start();
  const { ca } = await ensureCA();
  const persist = vi.spyOn(database, '_persist').mockImplementation(() => {
    throw new Error('ENOSPC');
  });
  await expect(regenerateCA()).rejects.toThrow('ENOSPC');
  persist.mockRestore();
  expect((await ensureCA()).ca).toEqual(ca);
  expect((await (await start()).ensureCA()).ca).toEqual(ca);
});

test('takes over the authority of earlier versions, and makes no other while it cannot be read', async () => {
  const folder = dataPath('ca');
  mkdirSync(folder, { recursive: true });
  // Its name is another kind of text than in certificates of today.
  const config = writtenFile('req.cnf', '[req]\ndistinguished_name = name\nstring_mask = nombstr\n[name]\n');
  const options = '-x509 -newkey rsa:2048 -noenc -days 9 -keyout ca.key -out away.crt -config'.split(' ');
  execFileSync('openssl', ['req', ...options, config, '-subj', '/CN=KVR Root CA/O=KVR System'], {
    cwd: folder,
    stdio: 'pipe',
  });
  mkdirSync(join(folder, 'ca.crt'));
  await expect((await start()).ensureCA()).rejects.toThrow('EISDIR');

  rmdirSync(join(folder, 'ca.crt'));
  renameSync(join(folder, 'away.crt'), join(folder, 'ca.crt'));
  const { ca, client } = await (await start()).ensureCA();
  expect(new X509Certificate(client.cert).verify(new X509Certificate(ca.cert).publicKey)).toBe(true);
  // Some peers compare the issuer with the authority's name byte by byte.
  const printable = '\x13\x0bKVR Root CA';
  expect(new X509Certificate(ca.cert).raw.includes(printable)).toBe(true);
  expect(new X509Certificate(client.cert).raw.includes(printable)).toBe(true);
  expect(readdirSync(folder)).toEqual([]);
});

test('a client certificate that expired during a long sleep is renewed before it is used', async () => {
  const { ensureCA, getClientCert } = await start();
  const { ca } = await ensureCA();
  passHours(30);
  const { cert, caCert } = await getClientCert();
  expect(getCertExpiry(cert).isExpired).toBe(false);
  expect(caCert).toBe(ca.cert);

  passHours(20 * 366 * 24);
  const renewed = await getClientCert();
  expect(renewed.caCert).not.toBe(ca.cert);
  expect(getCertExpiry(renewed.cert).isExpired).toBe(false);
});

test('a replica presents what its primary gave it, and its own certificate after leaving that mode', async () => {
  const { ensureCA, getClientCert } = await start();
  const { setMode } = await import('../core/sync-mode');
  const { installIdentity } = await import('./replica-identity');
  const { ca, client } = await ensureCA();
  setMode('replica');
  await expect(getClientCert()).rejects.toThrow('副本端尚未完成同步');
  installIdentity({ caCert: ca.cert, syncCert: client.cert, syncKey: client.key });
  const incomplete = { caCert: ca.cert, syncCert: client.cert, syncKey: '' };
  expect(() => installIdentity(incomplete)).toThrow('同步身份材料不完整');
  expect(await getClientCert()).toEqual({ ...client, caCert: ca.cert });
  passHours(30);
  setMode('standalone');
  expect((await getClientCert()).cert).not.toBe(client.cert);
});
