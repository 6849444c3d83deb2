/*
 * Keeps credentials in one table, where `config` is encrypted by `enc` on the way in and decrypted
 * by `detail` alone. The other reads name their columns and leave `config` out, so listing or
 * switching off a credential needs no decryption.
 */
import type { CredentialOption, CredentialSummary } from '@bridge/credential';
import { positiveInt } from '../core/checks';
import { database } from '../core/database';
import { dec, enc } from '../secrets/secrets';
import type { CredentialChange } from './checks';

export interface CredentialRecord extends CredentialSummary {
  /** The settings as JSON text, readable. */
  config: string;
}

const SUMMARY = 'id, name, type, enabled, createdAt, updatedAt';

const summaryOf = (id: number) =>
  database.query<CredentialSummary>(`SELECT ${SUMMARY} FROM credentials WHERE id = ?`, [id])[0];

function existing(id: number): CredentialSummary {
  const credential = summaryOf(id);
  if (!credential) throw new Error('未找到指定 id 的记录');
  return credential;
}

export function create({ name, type, config, enabled }: Required<CredentialChange>): CredentialSummary {
  const now = new Date().toISOString();
  database.insert('credentials', {
    name,
    type,
    config: enc(config),
    enabled,
    createdAt: now,
    updatedAt: now,
  });
  // Takes the highest id to be the row just inserted. Nothing is awaited between the two calls, so
  // no other code on this thread can insert in between.
  return database.query<CredentialSummary>(`SELECT ${SUMMARY} FROM credentials ORDER BY id DESC LIMIT 1`)[0]!;
}

export function update(id: number, { config, ...change }: CredentialChange): CredentialSummary {
  existing(id);
  // Checked before `updatedAt` is added, since that alone would make every call look like a
  // change.
  if (config === undefined && !Object.keys(change).length) throw new Error('没有可更新的字段');
  // `config` is added only when given; otherwise the stored ciphertext stays as it is.
  database.update('credentials', id, {
    ...change,
    ...(config !== undefined && { config: enc(config) }),
    updatedAt: new Date().toISOString(),
  });
  return existing(id);
}

/** A credential with its settings, for the feature that uses it. They never go to a page. */
export function detail(id: number | string): CredentialRecord | null {
  const record = database.findById<CredentialRecord>('credentials', positiveInt(id, 'id 必须是正整数'));
  // An unknown id gives null, and an empty `config` is returned without being decrypted.
  if (!record?.config) return record;
  const config = dec(record.config);
  if (config === null) throw new Error('配置数据解密失败');
  return { ...record, config };
}

export const list = () => database.query<CredentialSummary>(`SELECT ${SUMMARY} FROM credentials ORDER BY id`);

/** The enabled ones, to choose from. */
export const simpleList = (type: string) =>
  database.query<CredentialOption>(
    'SELECT id, name FROM credentials WHERE enabled = 1 AND type = ? ORDER BY id',
    [type],
  );

export function remove(id: number): { success: true } {
  // Makes an unknown id an error instead of a reported success.
  existing(id);
  database.delete('credentials', id);
  return { success: true };
}
