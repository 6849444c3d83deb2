import { rmSync, writeFileSync } from 'node:fs';
import { powerMonitor } from 'electron';
import { afterAll, beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { startS3 } from '../../test/peers/s3';
import { HOUR } from '../certificate/expiry';
import { database } from '../core/database';
import { dataPath } from '../core/files';
import { create } from '../credential/store';
import { buildEnvelope, openEnvelope } from './envelope';
import { generateRsaKeyPair } from './key-pair';
import { disableSync, enablePrimary, resetKeypair } from './modes';
import type { SyncPayload } from './payload';
import { getStatus } from './status';
import { getKeypair, getState, noteState, purgeReplicaData } from './store';
import { deleteRemote, getRemote, putRemote } from './target';
import { requestUpload, runPrimaryCycle, startPrimary, uploadNow } from './upload';

vi.mock('electron', () => import('../../test/electron-stub'));
vi.mock('./target', { spy: true });
vi.mock('../certificate/key-pair', async (original) => {
  const real = await original<typeof import('../certificate/key-pair')>();
  // Pairs of full size would take most of the test's time.
  return { ...real, newKeyPair: () => real.newKeyPair(2048) };
});

const PATIENCE = { timeout: 20_000 };
const path = 'kvr-sync/master.dat';
let s3: Awaited<ReturnType<typeof startS3>>;
let credentialId: number;
const target = () => ({ type: 's3', path, config: s3.config });
const enable = () => enablePrimary({ credentialId, path });

const put = (payload: SyncPayload, publicPem = getKeypair()!.publicPem) =>
  putRemote(target(), JSON.stringify(buildEnvelope(payload, publicPem)));

async function published() {
  const stored = await getRemote(target());
  return stored && openEnvelope(JSON.parse(Buffer.from(stored).toString()), getKeypair()!.privatePem);
}

beforeAll(async () => {
  s3 = await startS3();
  await database.init();
  database.insert('nodes', { id: 3, type: '1', address: '10.0.0.3:3008' });
  // The first timed upload would come in between.
  vi.useFakeTimers({ toFake: ['setTimeout'] });
  startPrimary();
  vi.useRealTimers();
  credentialId = create({ name: '中转', type: 's3', config: JSON.stringify(s3.config), enabled: 1 }).id;
});
afterAll(async () => {
  database.close();
  await s3.stop();
});
beforeEach(async () => {
  // An upload has its number before it is sent.
  await expect.poll(() => getStatus().phase, PATIENCE).toBe('idle');
  await disableSync({});
  purgeReplicaData();
  await deleteRemote(target());
});

test('publishes its nodes, its identity for replicas and the storage itself', async () => {
  expect(await enable()).toEqual({
    settings: { credentialId, path, validityDays: 7 },
    seq: 1,
    nodes: 1,
  });
  expect(await published()).toMatchObject({
    seq: 1,
    nodes: [{ id: 3, address: '10.0.0.3:3008' }],
    l2: null,
    cloudCredential: { type: 's3', config: s3.config },
  });
  expect(getState()).toMatchObject({ seq: 1, lastResult: 'ok', lastError: '' });
});

test('stops before a later upload than its own, and replaces it when the operator says so', async () => {
  await enable();
  await uploadNow();
  // What a backup knows that was made before, and a desktop that was a replica in between.
  noteState({ seq: 1 });
  database.insert('nodes', { id: 4, type: '1', address: '10.0.0.4:3008' });
  onTestFinished(() => void database.run('DELETE FROM nodes WHERE id = 4'));
  const overtaken = { result: 'newer_remote', seq: 2 };
  await runPrimaryCycle('定时');
  expect(getStatus().primary).toMatchObject({ seq: 1, lastResult: 'newer_remote' });
  await disableSync({});
  expect(await enable()).toMatchObject(overtaken);
  // Consent to an earlier upload does not cover this one.
  expect(await uploadNow({ replace: 1 })).toEqual(overtaken);
  expect((await published())?.nodes).toHaveLength(1);

  expect(await uploadNow({ replace: 2 })).toEqual({ seq: 3, nodes: 2 });
  expect(await uploadNow()).toEqual({ seq: 4, nodes: 2 });
  noteState({ seq: 1 });
  expect(await resetKeypair()).toMatchObject({ nodes: 2 });
});

test('stops before the data of a computer that took its place, whose numbers are lower', async () => {
  await enable();
  await uploadNow();
  const createdAt = new Date(Date.now() + 60_000).toISOString();
  await put({ ...(await published())!, seq: 1, createdAt });
  expect(await uploadNow()).toEqual({ result: 'newer_remote', seq: 1 });
  expect(await uploadNow({ replace: 1 })).toEqual({ seq: 3, nodes: 1 });
  expect(await uploadNow()).toEqual({ seq: 4, nodes: 1 });
});

test('goes on where an earlier version has uploaded since, which notes the number alone', async () => {
  await enable();
  const createdAt = new Date(Date.now() + 60_000).toISOString();
  await put({ ...(await published())!, seq: 2, createdAt });
  noteState({ seq: 2 });
  expect(await uploadNow()).toEqual({ seq: 3, nodes: 1 });
});

test('never takes its own upload for another, although the clock was set back since', async () => {
  await enable();
  const createdAt = new Date(Date.now() + 8 * HOUR).toISOString();
  await put({ ...(await published())!, createdAt });
  noteState({ latest: { seq: 1, createdAt } });
  vi.mocked(putRemote).mockRejectedValueOnce(new Error('连接中断'));
  await expect(uploadNow()).rejects.toThrow('连接中断');
  expect(await uploadNow()).toEqual({ seq: 3, nodes: 1 });
  expect(await published()).toMatchObject({ createdAt });
});

test('knows an upload of its own whose answer was lost, and goes on over an emptied storage', async () => {
  await enable();
  vi.mocked(putRemote).mockImplementationOnce(async (...upload) => {
    await putRemote(...upload);
    throw new Error('连接中断');
  });
  await expect(uploadNow()).rejects.toThrow('连接中断');
  expect(await published()).toMatchObject({ seq: 2 });
  expect(await uploadNow()).toEqual({ seq: 3, nodes: 1 });
  await deleteRemote(target());
  expect(await uploadNow()).toEqual({ seq: 4, nodes: 1 });
});

test('changes during an upload are published once, right after it', async () => {
  await enable();
  await Promise.all([uploadNow(), runPrimaryCycle('节点新增'), runPrimaryCycle('节点更新')]);
  await expect.poll(() => getState().seq, PATIENCE).toBe(3);
  await new Promise((resolve) => setTimeout(resolve, 200));
  expect(getState().seq).toBe(3);
});

test('a burst of changes gives one upload, 3 s after the last of them', async () => {
  await enable();
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  requestUpload('节点新增');
  vi.advanceTimersByTime(2000);
  requestUpload('节点更新');
  vi.advanceTimersByTime(2999);
  expect(getStatus().phase).toBe('idle');
  vi.advanceTimersByTime(1);
  expect(getStatus().phase).toBe('uploading');
  vi.useRealTimers();
  await expect.poll(() => getState().seq, PATIENCE).toBe(2);
});

test('uploads 10 s after a sleep, once however often the system tells of its end', async () => {
  await enable();
  const wakeUp = () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
    for (let event = 0; event < 3; event++) powerMonitor.emit('resume');
    expect(vi.getTimerCount()).toBe(1);
    vi.advanceTimersByTime(10_000);
    vi.useRealTimers();
    return getStatus().phase;
  };
  expect(wakeUp()).toBe('uploading');
  await expect.poll(() => getStatus().phase, PATIENCE).toBe('idle');
  expect(getState()).toMatchObject({ seq: 2, lastResult: 'ok' });
  await disableSync({});
  expect(wakeUp()).toBe('idle');
});

test("leaves somebody else's object alone", async () => {
  await putRemote(target(), 'the only copy of a thesis');
  await expect(enable()).rejects.toThrow(
    '云端路径已被非同步信封的对象占用，请更换路径，或重置协同密钥来覆盖',
  );
  expect(getState()).toMatchObject({ seq: 0, lastResult: 'error' });
  expect(await disableSync({ removeRemote: true })).toContain('不是用本机密钥上传的');
  expect(Buffer.from((await getRemote(target()))!).toString()).toBe('the only copy of a thesis');

  await deleteRemote(target());
  await enable();
  await put((await published())!, (await generateRsaKeyPair()).publicPem);
  await expect(uploadNow()).rejects.toThrow('云端路径已被其他密钥的数据占用');
  expect(await disableSync({ removeRemote: true })).toContain('可能属于另一台主端，已原样保留');
  expect(await getRemote(target())).not.toBeNull();
});

test.each<[string, () => unknown]>([
  [
    'a new key pair that it could not publish',
    async () => {
      vi.mocked(putRemote).mockRejectedValueOnce(new Error('连接中断'));
      await expect(resetKeypair()).rejects.toThrow('连接中断');
    },
  ],
  [
    'the loss of its key pair with the encrypted data',
    () => database.run("DELETE FROM config WHERE key = 'sync:keypair'"),
  ],
])('withdraws its own data also after %s', async (_case, change) => {
  await enable();
  await change();
  expect(await disableSync({ removeRemote: true })).toBe('');
  expect(await getRemote(target())).toBeNull();
});

test('recovers when an upload broke off in the middle', async () => {
  await enable();
  const whole = Buffer.from((await getRemote(target()))!);
  for (const length of [0, 20, 2000]) {
    await putRemote(target(), whole.subarray(0, length));
    await uploadNow();
    expect(await published()).toMatchObject({ nodes: [{ id: 3 }] });
  }
});

test('a new key pair takes the place of the old one at the target', async () => {
  await enable();
  const before = getKeypair()!.keyId;
  const { keyId, seq } = await resetKeypair();
  expect(keyId).not.toBe(before);
  expect(await published()).toMatchObject({ seq });
});

test('says that it cannot publish, and how it can again', async () => {
  await enable();
  // What is left after the encrypted data were given up.
  database.run("DELETE FROM config WHERE key = 'sync:keypair'");
  database.update('credentials', credentialId, { config: '{}' });
  await runPrimaryCycle('定时');
  expect(getStatus().primary).toMatchObject({
    lastResult: 'error',
    lastError: '协同密钥已随放弃的加密数据删除，请先重新填写同步凭证，再到设置中重置协同密钥',
  });
  await expect(resetKeypair()).rejects.toThrow();
  database.update('credentials', credentialId, { config: JSON.stringify(s3.config) });
  await expect(uploadNow()).rejects.toThrow('如确认覆盖请重置协同密钥');
  await resetKeypair();
  expect([getState().lastResult, (await published())?.nodes.length]).toEqual(['ok', 1]);
});

test('does not publish L2 settings that it cannot read', async () => {
  writeFileSync(dataPath('l2-config.json'), '{"host":"l2.exam');
  await expect(enable()).rejects.toThrow('l2-config.json 已损坏');
  expect(await published()).toBeNull();
  rmSync(dataPath('l2-config.json'));
  expect(await uploadNow()).toMatchObject({ nodes: 1 });
});

test('leaving with deletion outlasts an upload that is under way', async () => {
  await enable();
  const upload = uploadNow().catch(() => {});
  expect(await disableSync({ removeRemote: true })).toBe('');
  await upload;
  expect(await getRemote(target())).toBeNull();
});

test('leaving tells when the object could not be deleted', async () => {
  await enable();
  database.update('credentials', credentialId, { enabled: 0 });
  expect(await disableSync({ removeRemote: true })).toBe('同步凭据已被禁用，请到云资源凭证管理中启用');
  database.update('credentials', credentialId, { enabled: 1 });
  expect(await getRemote(target())).not.toBeNull();
});
