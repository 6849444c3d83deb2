import { randomBytes } from 'node:crypto';
import {
  CERTIFICATE_NAME_LENGTH,
  type CertificateRecord,
  type CertificateSummary,
} from '@bridge/certificate';
import { membersOf, positiveInt, textField, type TextRule } from '../core/checks';
import { database } from '../core/database';
import { dec, enc } from '../secrets/secrets';
import { parseCertificate } from './parse';

const CERTIFICATE_MARKER = '-----BEGIN CERTIFICATE-----';
const KEY_MARKER = /-----BEGIN (RSA |EC )?PRIVATE KEY-----/;

function filledText(value: unknown, field: string, rule: TextRule = {}): string {
  if (typeof value !== 'string') throw new Error(`缺少参数 ${field}`);
  return textField(value, { missing: `${field} 不能为空`, ...rule });
}

const validateName = (value: unknown) =>
  filledText(value, 'name', { max: CERTIFICATE_NAME_LENGTH, tooLong: 'name 长度不能超过 64' });

function validatePem(value: unknown): string {
  const pem = filledText(value, 'pem');
  if (!pem.includes(CERTIFICATE_MARKER)) throw new Error('pem 格式不合法，缺少 BEGIN CERTIFICATE 标记');
  return pem;
}

function validateKey(value: unknown): string {
  const key = filledText(value, 'key');
  if (!KEY_MARKER.test(key)) throw new Error('key 格式不合法，缺少有效的私钥标记');
  return key;
}

function freeName(name: string): string {
  const isTaken = database.query('SELECT id FROM certificates WHERE name = ?', [name]).length > 0;
  return isTaken ? `${name}-${randomBytes(4).toString('hex')}` : name;
}

function findRow(id: unknown): CertificateRecord {
  const row = database.findById<CertificateRecord>(
    'certificates',
    positiveInt(id, 'id 必须为正整数', '缺少参数 id'),
  );
  if (!row) throw new Error('未找到指定 id 的证书');
  return row;
}

/** Stores a pair as it is: neither its validity nor whether the key fits is judged. */
export async function create(data: unknown): Promise<CertificateRecord> {
  const given = membersOf(data);
  const name = validateName(given.name);
  const pem = validatePem(given.pem);
  const key = validateKey(given.key);
  const { domains, expiresAt, issuer } = await parseCertificate(pem);

  // Nothing is awaited from here on, so that two creations cannot take one name.
  const now = new Date().toISOString();
  database.insert('certificates', {
    name: freeName(name),
    pem,
    key: enc(key),
    domains: JSON.stringify(domains),
    expiresAt,
    issuer,
    createdAt: now,
    updatedAt: now,
  });
  return detail(database.query('SELECT MAX(id) AS id FROM certificates')[0]!.id);
}

/** The record with its key readable. */
export function detail(id: unknown): CertificateRecord {
  const row = findRow(id);
  const key = row.key && dec(row.key);
  if (key === null) throw new Error('证书私钥解密失败');
  return { ...row, key };
}

export const simpleList = () =>
  database.query<CertificateSummary>(
    'SELECT id, name, domains, expiresAt, issuer, createdAt, updatedAt FROM certificates ORDER BY id DESC',
  );

export function remove(id: unknown): { success: true } {
  database.delete('certificates', findRow(id).id);
  return { success: true };
}
