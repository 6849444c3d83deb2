import type { SyncOutcome, SyncSettings } from '@bridge/sync';
import { membersOf, positiveInt, textField } from '../core/checks';
import { database } from '../core/database';
import { textOf } from '../core/ipc';
import { dec, enc } from '../secrets/secrets';
import { explained } from './explained';
import type { RsaKeyPair } from './key-pair';
import type { SyncPayload } from './payload';
import { BAD_CLOUD_PATH, isCloudPath, type SyncCloudTarget } from './target';

const SYNC_CERT_DEFAULT_DAYS = 7;
const SYNC_CERT_MIN_DAYS = 1;
const SYNC_CERT_MAX_DAYS = 90;

export interface SyncKeypair extends RsaKeyPair {
  createdAt: string;
}

/** The certificate that replicas present to nodes. */
export interface SyncCertRecord {
  cert: string;
  key: string;
  issuedAt: string;
  days: number;
  /** The authority that signed it. */
  caFp: string;
}

/** What a replica holds of its primary. */
export interface ReplicaData {
  keyId: string;
  rsaPrivateKey: string;
  caCert: string;
  syncCert: string;
  syncKey: string;
  cloud: SyncCloudTarget;
}

/** How far this desktop is, in either role. */
export interface SyncState {
  seq: number;
  /** The upload that was made or taken over last. A version that knows no such member counts on in `seq` alone. */
  latest?: Pick<SyncPayload, 'seq' | 'createdAt'>;
  /** The key of the last upload that arrived. A new key pair need not have been published yet. */
  keyId?: string;
  lastUploadAt?: string;
  lastFetchedAt?: string;
  lastResult?: SyncOutcome;
  lastError?: string;
  caFp?: string;
}

function parse<Value>(key: string, text: string): Value | null {
  return explained(`同步数据 ${key} 损坏，请重新配置多端协同`, () => JSON.parse(text));
}

function readPlain<Value>(key: string): Value | null {
  const stored = database.getConfig(key);
  return stored === null ? null : parse<Value>(key, stored);
}

function readSealed<Value>(key: string): Value | null {
  const stored = database.getConfig(key);
  if (stored === null) return null;
  const text = explained('协同数据已加密，当前设备无法解密，请先使用恢复密钥', () => dec(stored));
  if (text === null) throw new Error(`同步数据 ${key} 解密失败（可能加密密钥已变更），请重新配置多端协同`);
  return parse<Value>(key, text);
}

const writeSealed = (key: string, value: unknown) => database.setConfig(key, enc(JSON.stringify(value)));

export const getSettings = () => readPlain<SyncSettings>('sync:settings');
export const getState = () => readPlain<SyncState>('sync:state') ?? { seq: 0 };
export const getKeypair = () => readSealed<SyncKeypair>('sync:keypair');
export const getSyncCert = () => readSealed<SyncCertRecord>('sync:synccert');
export const getReplicaData = () => readSealed<ReplicaData>('sync:replica');

export const setState = (state: SyncState) => database.setConfig('sync:state', JSON.stringify(state));
export const setKeypair = (keypair: SyncKeypair) => writeSealed('sync:keypair', keypair);
export const setSyncCert = (record: SyncCertRecord) => writeSealed('sync:synccert', record);
export const setReplicaData = (data: ReplicaData) => writeSealed('sync:replica', data);

/**
 * Whether an upload is later than the last that this desktop has made or taken over. The number alone does not tell: a
 * primary that came back from a backup counts on from a lower one.
 */
export function isLater({ seq, createdAt }: Pick<SyncPayload, 'seq' | 'createdAt'>): boolean {
  const { seq: lastSeq, latest } = getState();
  if (seq > lastSeq) return true;
  return latest?.seq === lastSeq && Date.parse(createdAt) > Date.parse(latest.createdAt);
}

/** Members that are not named stay as they are. */
export const noteState = (change: Partial<SyncState>) => setState({ ...getState(), ...change });
export const noteFailure = (error: unknown) =>
  noteState({ lastResult: 'error', lastError: textOf(error, '协同失败，详情见系统日志') });

export function clampValidityDays(value: unknown): number {
  const days = Number(value);
  if (!Number.isInteger(days) || days < SYNC_CERT_MIN_DAYS) return SYNC_CERT_DEFAULT_DAYS;
  return Math.min(days, SYNC_CERT_MAX_DAYS);
}

/** Whether the credential serves is seen by the first upload. */
export function saveSettings(input: unknown): SyncSettings {
  const { credentialId, path: given, validityDays } = membersOf(input);
  const id = positiveInt(credentialId, '缺少参数 credentialId');
  const path = textField(given);
  if (!isCloudPath(path)) throw new Error(BAD_CLOUD_PATH);
  if (path.startsWith('/'))
    throw new Error('云端路径不能以 / 开头（S3 对象键与 WebDAV 路径去掉首个斜杠统一存储）');
  const settings = { credentialId: id, path, validityDays: clampValidityDays(validityDays) };
  database.setConfig('sync:settings', JSON.stringify(settings));
  return settings;
}

export function purgeReplicaData(): void {
  database.run('DELETE FROM config WHERE key = ?', ['sync:replica']);
  setState({ seq: 0 });
}

export const countLocalNodes = () =>
  database.query<{ count: number }>('SELECT count(*) AS count FROM nodes')[0]?.count ?? 0;
