/*
 * Drives the replica role end to end against a local S3 server and the database. `payload` makes
 * the data of a primary, `bundle` wraps it for an import by the operator, and `publish` puts it
 * into the storage in an envelope for a public key, where `fetchNow` finds it. Before each test
 * the desktop is made a replica again, at number 1 with node 1 and nothing in the storage. The
 * tests share that one database and storage, so each expected list of nodes counts on this start.
 */
import { generateKeyPairSync } from 'node:crypto';
import { powerMonitor } from 'electron';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import type { NodeRecord } from '@bridge/node';
import { startS3 } from '../../test/peers/s3';
import { HOUR } from '../certificate/expiry';
import { issueCertificate } from '../certificate/issue';
import { getIdentity } from '../certificate/replica-identity';
import { database } from '../core/database';
import { getL2Config } from '../l2/settings';
import { list, upsert } from '../service-credential/store';
import type { SyncBundleContent } from './bundle';
import { buildEnvelope } from './envelope';
import { confirmCaChange, fetchNow } from './fetch';
import { computeKeyId } from './key-pair';
import { disableSync, enablePrimary, importReplicaBundle } from './modes';
import { buildPayload, type SyncPayload } from './payload';
import { getStatus } from './status';
import { getReplicaData, getState } from './store';
import { deleteRemote, getRemote, putRemote } from './target';

vi.mock('electron', () => import('../../test/electron-stub'));
// With `spy` the functions keep their real behaviour and record their calls, so most tests reach
// the S3 server and the last one can still replace `getRemote`.
vi.mock('./target', { spy: true });

const newPair = () =>
  generateKeyPairSync('rsa', {
    modulusLength: 2048,
    publicKeyEncoding: { type: 'spki', format: 'pem' },
    privateKeyEncoding: { type: 'pkcs8', format: 'pem' },
  });
const primary = newPair();
const pem = (content: string) => `-----BEGIN X-----\n${content}\n-----END X-----\n`;
const node = (id: number) => ({ id, type: '1', address: `10.0.0.${id}:3008` }) as NodeRecord;
const nodeIds = () => database.findAll<NodeRecord>('nodes').map(({ id }) => id);

let s3: Awaited<ReturnType<typeof startS3>>;
/**
 * A function, because `s3` has no value until `beforeAll` has run.
 */
const cloud = () => ({ type: 's3', path: 'kvr-sync/master.dat', config: s3.config }) as const;

/**
 * `change` is spread twice: into the input of `buildPayload`, and over its result, so that members
 * which are set there, such as `createdAt`, can be replaced too. The note in the credential
 * differs by number, which lets a test see whose login was taken over.
 */
function payload(seq: number, nodes: NodeRecord[], change: Partial<SyncPayload> = {}): SyncPayload {
  const parts = { caCert: pem('ca'), syncCert: pem('cert'), syncKey: pem('key'), l2: null };
  const cloudCredential = { type: 's3', config: { ...s3.config, note: `of ${seq}` } } as const;
  return { ...buildPayload({ seq, nodes, cloudCredential, ...parts, ...change }), ...change };
}
const publish = (content: SyncPayload, { publicKey } = primary) =>
  putRemote(cloud(), JSON.stringify(buildEnvelope(content, publicKey)));

/**
 * The key id is computed from the same pair that `publish` uses by default, so that a bundle and
 * the envelopes after it belong together. Pass the same other pair to both to act as another
 * primary.
 */
const bundle = (content: SyncPayload, { publicKey, privateKey } = primary): SyncBundleContent => ({
  v: 1,
  exportedAt: '',
  keyId: computeKeyId(publicKey),
  rsaPrivateKey: privateKey,
  payload: content,
  cloud: cloud(),
});

// Just the named timers are faked. `Date` stays real, so creation times and certificate expiry
// follow the actual clock even when a test advances the timers.
beforeAll(async () => {
  s3 = await startS3();
  await database.init();
  // Timed fetches would come in between.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'setInterval'] });
});
afterAll(async () => {
  database.close();
  await s3.stop();
});
// The mode goes first, so that no replica is active while its object is deleted. Nodes of the test
// before may still be there, hence the consent to replace them.
beforeEach(async () => {
  await disableSync({ purge: true });
  await deleteRemote(cloud());
  await importReplicaBundle(bundle(payload(1, [node(1)])), { confirmReplace: true });
});

test('follows what the primary publishes', async () => {
  expect(await fetchNow()).toEqual({ result: 'no_remote' });
  expect(nodeIds()).toEqual([1]);

  const l2 = { host: 'l2.example', mtlsPort: 19654, agentPort: 19655 };
  // Upload 2 changes nodes, L2 settings, certificate and login at once. Upload 3 then has no nodes
  // and `l2: null`, which must empty the list and the settings and not leave the old ones
  // standing.
  await publish(payload(2, [node(2), node(3)], { l2, syncCert: pem('renewed') }));
  expect(await fetchNow()).toEqual({ result: 'ok', seq: 2, nodes: 2 });
  expect(nodeIds()).toEqual([2, 3]);
  expect(getL2Config()).toMatchObject(l2);
  expect(getIdentity().cert).toBe(pem('renewed'));
  expect(getReplicaData()?.cloud).toEqual({ ...cloud(), config: { ...s3.config, note: 'of 2' } });

  expect(await fetchNow()).toEqual({ result: 'uptodate' });
  await publish(payload(3, []));
  await fetchNow();
  expect([nodeIds(), getL2Config()]).toEqual([[], null]);
});

test('follows a primary from a backup, whose numbers begin again, but no older copy of its data', async () => {
  const createdIn = (minutes: number) => ({
    createdAt: new Date(Date.now() + minutes * 60_000).toISOString(),
  });
  await publish(payload(9, [node(2)]));
  await fetchNow();
  // Number 3 is below 9 but dated a minute later, so it is taken. Number 2 is then below 3 and
  // dated a minute earlier, so it is left alone and node 3 stays.
  await publish(payload(3, [node(3)], createdIn(1)));
  expect(await fetchNow()).toEqual({ result: 'ok', seq: 3, nodes: 1 });
  await publish(payload(2, [], createdIn(0)));
  expect(await fetchNow()).toEqual({ result: 'uptodate' });
  expect(nodeIds()).toEqual([3]);
});

// Each row gives the end of the test's name, what is written to the storage, and a part of the
// expected message. The first three fail before there is a payload to use; the last two open
// correctly and fail on their content.
test.each<[string, () => Promise<unknown>, string]>([
  ['is half written', () => putRemote(cloud(), '{"v":1,"keyId":'), '云端对象不是有效的 JSON'],
  ['is no envelope', () => putRemote(cloud(), '[]'), '云端对象不是有效的同步信封'],
  [
    'is for another key',
    () => publish(payload(2, []), newPair()),
    '私钥与云端数据不匹配：主端可能已重置协同密钥，请重新导出并导入协同文件',
  ],
  ['names a node twice', () => publish(payload(2, [node(5), node(5)])), 'UNIQUE'],
  [
    'names an L2 master that cannot be',
    () => publish(payload(2, [], { l2: { host: 'a:1', mtlsPort: 1, agentPort: 1 } })),
    'host 不能包含',
  ],
])('keeps its data while the object %s, and follows the next one', async (_, write, reason) => {
  await write();
  await expect(fetchNow()).rejects.toThrow(reason);
  expect(nodeIds()).toEqual([1]);
  // The number must stay at 1 after a failure. The node list has to be untouched as well, even
  // where the data broke off at the second node 5.
  expect(getState()).toMatchObject({ seq: 1, lastResult: 'error' });
  expect(getState().lastError).toContain(reason);

  await publish(payload(3, [node(9)]));
  expect(await fetchNow()).toMatchObject({ result: 'ok' });
  expect(nodeIds()).toEqual([9]);
});

test('a login that no longer works leads to a new bundle', async () => {
  const config = { ...s3.config, accessKeyId: 'revoked' };
  // The payload brings no credential, so the login in `cloud` stays in use, here with a key id
  // that the storage refuses. No consent is needed, since this desktop is already a replica.
  await importReplicaBundle({
    ...bundle(payload(1, [], { cloudCredential: null })),
    cloud: { ...cloud(), config },
  });
  await expect(fetchNow()).rejects.toThrow('主端可能已更换存储密码，请重新导出并导入协同文件');
});

test('data of another authority wait for the operator', async () => {
  // Upload 1 differs from the imported data in its authority. It is held back with node 1 still
  // listed, and node 4 arrives with the confirmation.
  await publish(payload(1, [node(4)], { caCert: pem('other') }));
  expect(await fetchNow()).toEqual({ result: 'ca_changed' });
  expect([nodeIds(), getStatus().replica.caChangedPending]).toEqual([[1], true]);
  expect(await confirmCaChange()).toEqual({ result: 'ok', seq: 1, nodes: 1 });
  expect([nodeIds(), getStatus().replica.caChangedPending]).toEqual([[4], false]);

  // The replica now holds the authority `other`, so data signed by `ca` are held back in turn.
  // Leaving the mode must drop them: after the new import there is nothing left to confirm.
  await publish(payload(2, []));
  await fetchNow();
  await disableSync({});
  await expect(confirmCaChange()).rejects.toThrow('当前不在副本端模式');
  await importReplicaBundle(bundle(payload(3, [node(1)])), { confirmReplace: true });
  await expect(confirmCaChange()).rejects.toThrow('当前没有待确认的 CA 变更');
});

test('an answer that comes after the operator has moved on changes nothing', async () => {
  await publish(payload(2, []));
  // Not awaited, so that the mode changes while the answer is under way. Node 8 stands for what
  // the operator does next; upload 2, which is empty, would wipe it out.
  const late = fetchNow();
  await disableSync({});
  database.insert('nodes', { ...node(8) });
  await expect(late).rejects.toThrow('协同设置已变更');
  expect(nodeIds()).toEqual([1, 8]);

  const other = newPair();
  await importReplicaBundle(bundle(payload(7, [node(7)]), other), { confirmReplace: true });
  await publish(payload(8, [node(2)]), other);
  // The same race between two primaries. If the late answer counted, node 2 and number 8 would
  // replace the node 1 and number 1 of the bundle imported last.
  const ofOther = fetchNow();
  await importReplicaBundle(bundle(payload(1, [node(1)])));
  await expect(ofOther).rejects.toThrow('协同设置已变更');
  expect([nodeIds(), getState()]).toMatchObject([[1], { seq: 1, lastResult: 'ok' }]);
});

test('replaces nodes of its own only with consent', async () => {
  await disableSync({});
  // The bundle lists no nodes, so that taking it over without consent would show at once as an
  // empty list.
  const offered = bundle(payload(5, []));
  expect(await importReplicaBundle(offered)).toEqual({ needConfirm: true, localCount: 1 });
  expect([nodeIds(), getStatus().mode]).toEqual([[1], 'standalone']);
  expect(await importReplicaBundle(offered, { confirmReplace: true })).toEqual({
    needConfirm: false,
    restartRecommended: true,
    result: 'ok',
    seq: 5,
    nodes: 0,
  });
  await expect(enablePrimary({})).rejects.toThrow('副本端模式不能开启主端同步，请先恢复独立模式');
});

test("another fleet's node gets no password of the node that had its id", async () => {
  const nodesWithPassword = () => list().map(({ nodeId }) => nodeId);
  const moved = { ...node(2), address: '10.0.9.2:3008' };
  await disableSync({});
  // Node 3 is no longer listed, and node 4 is not in the other fleet.
  database.insert('nodes', { ...node(2) });
  for (const id of [0, 1, 2, 3, 4]) upsert(id, 'mysql', 'mysql8', 'secret');
  const consent = { confirmReplace: true };
  // Node 1 has the same id and address on both sides and keeps its password. Node 2 has another
  // address, and for node 3 there is no local address to compare, so both lose theirs. Ids 0 and 4
  // are not in the bundle and stay.
  await importReplicaBundle(bundle(payload(1, [node(1), moved, node(3)])), consent);
  expect(nodesWithPassword()).toEqual([0, 1, 4]);

  // The same fleet's server has only moved.
  const movedAgain = { ...node(1), address: '10.0.9.1:3008' };
  await publish(payload(2, [movedAgain]));
  await fetchNow();
  await importReplicaBundle(bundle(payload(3, [node(1)])));
  expect(nodesWithPassword()).toEqual([0, 1, 4]);
  // The address of node 1 changes once more, but now together with the authority, so the same id
  // no longer means the same server.
  await importReplicaBundle(bundle(payload(1, [movedAgain], { caCert: pem('other') })));
  expect(nodesWithPassword()).toEqual([0, 4]);
});

test('fetches after an import and a sleep, and soon again while no node or no storage can be reached', async () => {
  // Nothing here puts the real `getRemote` back, so tests that need the storage belong above this
  // one.
  const fetches = vi.mocked(getRemote).mockResolvedValue(null);
  // Counts the fetches of one stretch of time. Stretches follow each other, so `fetchesWithin(2)`
  // and then `fetchesWithin(1700)` cover seconds 0 to 2 and 2 to 1702.
  const fetchesWithin = async (seconds: number) => {
    fetches.mockClear();
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    return fetches.mock.calls.length;
  };
  const { cert: expired } = await issueCertificate({
    purpose: 'client',
    commonName: 'KVR Controller',
    modulusLength: 2048,
    notBefore: new Date(Date.now() - 2 * HOUR),
    notAfter: new Date(Date.now() - HOUR),
  });
  // Drops the timers that the import in `beforeEach` has started; they would be counted too.
  vi.clearAllTimers();

  await importReplicaBundle(bundle(payload(1, [])));
  expect([await fetchesWithin(2), await fetchesWithin(1700)]).toEqual([1, 0]);

  await importReplicaBundle(bundle(payload(1, [], { syncCert: expired })));
  expect(getIdentity).toThrow('本机的同步证书已过期，无法连接节点。请打开主端电脑');
  // A repeat each minute would give about 28 fetches in the last 1700 seconds. Three show that the
  // pauses grow.
  expect([await fetchesWithin(2), await fetchesWithin(60), await fetchesWithin(1700)]).toEqual([1, 1, 3]);

  // Asked often with a wrong password, a storage may lock the login.
  fetches.mockRejectedValue(new Error('读取云端失败', { cause: { status: 401 } }));
  await importReplicaBundle(bundle(payload(1, [], { syncCert: expired })));
  expect([await fetchesWithin(62), await fetchesWithin(1700)]).toEqual([1, 0]);

  await importReplicaBundle(bundle(payload(1, [])));
  await fetchesWithin(2);
  // This failure has no HTTP status, unlike the 401 before it, so one more try follows within the
  // minute. That one is answered, and the quick repeats end.
  fetches.mockRejectedValueOnce(new Error('读取云端失败', { cause: new Error('找不到主机') }));
  fetches.mockResolvedValue(null);
  powerMonitor.emit('resume');
  expect([await fetchesWithin(10), await fetchesWithin(60), await fetchesWithin(1700)]).toEqual([1, 1, 0]);
});
