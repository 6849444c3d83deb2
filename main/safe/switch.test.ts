/*
 * Tests switching encryption on and off against a real database file, including restarts, a move
 * to another machine and a failing disk. Each call of start loads the modules afresh over the same
 * data directory, so what a later program reads must have come from the file and not from memory.
 * Before each test the directory is emptied and filled with known secrets, unsealed.
 */
import { readFileSync, rmSync } from 'node:fs';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DisableMode } from '@bridge/safe';
import { dataPath } from '../core/files';
import type { OnProgress } from '../task/manager';

/**
 * Hoisted because the mock factories are moved above the other code. An object, so that start can
 * change the identifier that the mock reads.
 */
const machine = vi.hoisted(() => ({ id: '' }));

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('../secrets/machine', () => ({ getMachineUUID: () => machine.id }));
vi.mock('../certificate/key-pair', () => import('../../test/short-key-pairs'));

const PASSWORD = '恢复 password 1';
const ignore = () => {};

/** As the program finds things at its next start, perhaps on another machine. */
async function start(id = 'machine one') {
  machine.id = id;
  // The machine key and the master key are cached in module variables. Without fresh modules a
  // changed machine would go unnoticed.
  vi.resetModules();
  // Imported after the reset, like all modules below, so that they share this one new database
  // instance.
  const { database } = await import('../core/database');
  await database.init();
  const { enableEncryption, disableEncryption } = await import('./switch');
  return {
    database,
    ...(await import('../secrets/master-key')),
    ...(await import('../secrets/secrets')),
    ...(await import('../certificate/authority')),
    enable: (report = ignore as OnProgress) => enableEncryption(PASSWORD, report, ignore),
    disable: (mode: DisableMode, password = PASSWORD) => disableEncryption(mode, password, ignore, ignore),
  };
}
type Program = Awaited<ReturnType<typeof start>>;

/**
 * Lists the secrets in a fixed order: credentials, certificates, service credentials, then three
 * config records. Empty or missing ones become null, so that two lists can be compared whole.
 */
function readSecrets({ database, dec }: Program): (string | null)[] {
  const column = (table: 'credentials' | 'certificates' | 'service_credentials', name: string) =>
    database.findAll(table).map((row) => row[name]);
  const configs = ['ca:key', 'ca:cert', 'sync:keypair'].map((key) => database.getConfig(key));
  return [
    ...column('credentials', 'config'),
    ...column('certificates', 'key'),
    ...column('service_credentials', 'password'),
    ...configs,
  ].map((stored) => (typeof stored === 'string' && stored ? dec(stored) : null));
}

/**
 * Affects only the database of this program, and lasts until the mocks are restored.
 */
const failToWrite = ({ database }: Program) =>
  vi.spyOn(database, '_persist').mockImplementation(() => {
    throw new Error('ENOSPC');
  });

/**
 * In the order in which readSecrets returns them. All but the empty one contain "secret-", the
 * text searched for in the file.
 */
const SECRETS = ['{"password":"secret-one"}', '', 'secret-two', 'secret-three', 'secret-four', 'secret-five'];

beforeEach(async () => {
  rmSync(dataPath(), { recursive: true, force: true });
  const { database } = await start();
  const times = { createdAt: '', updatedAt: '' };
  const [one, none, two, three, four, five] = SECRETS as [string, string, string, string, string, string];
  // Only the first row sets enabled. The second keeps the column's default, which the discarding
  // test expects to be 1.
  database.batchInsert('credentials', [
    { name: '主机', type: 'ssh', config: one, enabled: 0, ...times },
    { name: '空', type: 'ssh', config: none, ...times },
  ]);
  database.insert('certificates', { name: 'a', pem: 'public', key: two, expiresAt: '', ...times });
  const container = { nodeId: 1, serviceType: 'redis', containerName: 'r', password: three };
  database.insert('service_credentials', { ...container, ...times });
  database.setConfig('ca:key', four);
  database.setConfig('ca:cert', five);
});
afterEach(() => vi.restoreAllMocks());

test('seals every secret, leaves none of them in the file, and opens them again', async () => {
  const program = await start();
  const before = readSecrets(program);
  // Six values, because the seventh, the key pair of sync, is not stored here.
  expect(before.slice(0, 6)).toEqual(SECRETS.map((secret) => secret || null));
  const steps: [number, string?][] = [];
  await program.enable((...step) => steps.push(step));
  // Five items: two credentials, a certificate, a service credential and the CA record. The empty
  // credential counts as well. Each is 20 percent, scaled by 0.9 to 18; the last 10 are reported
  // once the batch is over. Sync has no records and so no step.
  expect(steps).toEqual([
    [0, '正在加密已有数据...'],
    [18, '正在加密凭证 (1/5)'],
    [36, '正在加密凭证 (2/5)'],
    [54, '正在加密证书 (3/5)'],
    [72, '正在加密服务凭据 (4/5)'],
    [90, 'CA 证书加密完成'],
    [100, '所有数据加密完成'],
  ]);
  expect(readFileSync(dataPath('kvr.db')).includes('secret-')).toBe(false);

  const restarted = await start();
  expect(restarted.checkStatus()).toBe(true);
  expect(readSecrets(restarted)).toEqual(before);
  await expect(restarted.enable()).rejects.toThrow('加密已开启');
  await restarted.disable('device');
  // Another machine can read everything, since nothing is sealed any more.
  expect(readSecrets(await start('machine two'))).toEqual(before);
});

test('seals what is stored while it is still at work', async () => {
  const { database, enc, dec, enable } = await start();
  const enabling = { ended: false };
  const end = enable().finally(() => (enabling.ended = true));
  let written = 0;
  // Stores a new CA key in every turn that sealing leaves free. The form sealed ahead soon belongs
  // to an outdated value, and the batch has to seal the current one itself.
  while (!enabling.ended) {
    database.setConfig('ca:key', enc(`secret-${++written}`));
    await nextTurn();
  }
  await end;
  // Had the batch written a form of an earlier value, the last one stored would be lost.
  expect(dec(database.getConfig('ca:key')!)).toBe(`secret-${written}`);
  expect(readFileSync(dataPath('kvr.db')).includes('secret-')).toBe(false);
});

test('follows the recovery password to another machine', async () => {
  const before = readSecrets(await start());
  await (await start()).enable();

  const moved = await start('machine two');
  // False and not null: the salt is there, but the machine's copy of the master key does not open
  // with this identifier.
  expect(moved.checkStatus()).toBe(false);
  expect(() => moved.enc('new')).toThrow('当前设备无法解密数据，请使用恢复密钥');
  await expect(moved.disable('device')).rejects.toThrow('当前设备无法自动解密');
  // A wrong password must change nothing, so the status stays false and the right one still works
  // afterwards.
  await expect(moved.disable('password', 'wrong')).rejects.toThrow();
  expect(moved.checkStatus()).toBe(false);
  await moved.disable('password');
  expect(moved.checkStatus()).toBe(null);
  expect(readSecrets(moved)).toEqual(before);
});

test('opens what another program has sealed in this form', async () => {
  const { database, checkStatus, dec } = await start();
  // Fixed records pin the key derivation and the sealed form. A change to either would pass the
  // round trips of the other tests but would lock existing data.
  const records = {
    'crypto:salt': 'IRPtT/kNWE0yXA5RMQZrPg==',
    'crypto:c1': 'tyjBGxvVZ+Nv7zFzr39vlYk9C8DFsa7RS3hD+1x6CWcXqK+I/7oAkbWQu8MF9RKx7qplK1hmZRx1fs8X',
    'crypto:c2': 'b/k0NtFTwCTJGbV7gvGTlLT/UGvn6oWU6xvPguT30Sw/LjhHI28PfZsGLL6DL27hNqN4PGWQc5zJ590d',
    'ca:key': 'gUBJeXIhrcgWddibl5oYe2FhGEoiBHVJYlnnxe3RCpTovOs+vRsBHIk=',
  };
  for (const [key, value] of Object.entries(records)) database.setConfig(key, value);
  expect(checkStatus()).toBe(true);
  expect(dec(records['ca:key'])).toBe('secret 节点');

  const moved = await start('machine two');
  // On this machine only the copy for the password can be opened, so the second record is tested
  // too.
  await moved.disable('password');
  expect(moved.database.getConfig('ca:key')).toBe('secret 节点');
});

test('a full disk leaves everything readable, now and at the next start', async () => {
  const before = readSecrets(await start());
  const program = await start();
  failToWrite(program);
  await expect(program.enable()).rejects.toThrow('ENOSPC');
  // Null shows that the new salt was taken back together with the sealed secrets.
  expect(program.checkStatus()).toBe(null);
  expect(readSecrets(program)).toEqual(before);
  vi.restoreAllMocks();
  // A later, unrelated write must not carry remains of the failed batch into the file.
  program.database.setConfig('other', 'written later');
  expect(readSecrets(await start())).toEqual(before);

  const sealed = await start();
  await sealed.enable();
  failToWrite(sealed);
  // The opposite direction: the secrets must still be sealed and the keys still present, which the
  // restart below confirms.
  await expect(sealed.disable('device')).rejects.toThrow('ENOSPC');
  vi.restoreAllMocks();
  expect(readSecrets(sealed)).toEqual(before);
  sealed.database.setConfig('other', 'written later');
  const restarted = await start();
  expect(restarted.checkStatus()).toBe(true);
  expect(readSecrets(restarted)).toEqual(before);
});

test('discarding keeps the list of credentials and starts a new authority', async () => {
  const program = await start();
  // Of these two records only the key pair is a secret. It has to go, while the settings remain.
  program.database.setConfig('sync:keypair', 'secret-six');
  program.database.setConfig('sync:settings', '{}');
  await program.enable();

  const locked = await start('machine two');
  // Allowed although this machine cannot unlock the data: only the device mode is refused then.
  await locked.disable('discard');
  const { ca } = await locked.ensureCA();
  const restarted = await start('machine two');
  expect(restarted.checkStatus()).toBe(null);
  expect(restarted.database.findAll('credentials')).toMatchObject([
    { name: '主机', type: 'ssh', enabled: 0, config: '{}' },
    { name: '空', type: 'ssh', enabled: 1, config: '{}' },
  ]);
  // Two emptied credentials, no rows from the other two tables, the new authority's key and
  // certificate, and null for the removed key pair.
  expect(readSecrets(restarted)).toEqual(['{}', '{}', ca.key, ca.cert, null]);
  expect(restarted.database.getConfig('sync:settings')).toBe('{}');
});
