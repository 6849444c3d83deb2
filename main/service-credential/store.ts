/*
 * Keeps service credentials in one table, with passwords sealed on the way in and opened on the
 * way out. Saving looks for a row with the same node, service and container, updates or inserts
 * it, then reads it back through the same lookup that serves single queries. Listings never select
 * the password column, so they work even when a password can't be opened.
 */
import type { ServiceCredentialRecord, ServiceType } from '@bridge/service-credential';
import { database } from '../core/database';
import { dec, enc } from '../secrets/secrets';

export const VALID_SERVICE_TYPES: readonly ServiceType[] = ['redis', 'mysql', 'postgres', 'acme_account'];

const FIELDS = 'id, nodeId, serviceType, containerName, createdAt, updatedAt';

/**
 * Should several rows match, the lowest id wins for reading and updating alike.
 */
function findRow(nodeId: number, serviceType: ServiceType, containerName: string) {
  return database.query<ServiceCredentialRecord>(
    'SELECT * FROM service_credentials WHERE nodeId = ? AND serviceType = ? AND containerName = ? ORDER BY id LIMIT 1',
    [nodeId, serviceType, containerName],
  )[0];
}

/** The record with its password readable. */
export function findByContainer(
  nodeId: number,
  serviceType: ServiceType,
  containerName: string,
): ServiceCredentialRecord | null {
  const record = findRow(nodeId, serviceType, containerName);
  if (!record) return null;
  // An empty password is stored unsealed and skips decryption here. Only null means failure, so
  // the check below must not become a test for falsiness.
  const password = record.password && dec(record.password);
  if (password === null) throw new Error('密码数据解密失败');
  return { ...record, password };
}

/** Writes the one record of that node, service and container. What belongs to no node has the node id 0. */
export function upsert(
  nodeId: number,
  serviceType: ServiceType,
  containerName: string,
  password: string,
): ServiceCredentialRecord {
  const now = new Date().toISOString();
  // Holds only what changes on every save; createdAt is added on insert alone and so survives
  // updates.
  const secret = { password: password && enc(password), updatedAt: now };
  const present = findRow(nodeId, serviceType, containerName);
  if (present) database.update('service_credentials', present.id, secret);
  else
    database.insert('service_credentials', { nodeId, serviceType, containerName, createdAt: now, ...secret });
  return findByContainer(nodeId, serviceType, containerName)!;
}

/** Without passwords. */
export function list(filter: { nodeId?: number; serviceType?: ServiceType } = {}) {
  // Columns and values come from the same array, which keeps placeholders and parameters in step:
  // nodeId 4 with an undefined serviceType gives "nodeId = ?" and [4]. No filter gives TRUE. Keys
  // become column names in the SQL, so they must be real columns.
  const wanted = Object.entries(filter).filter(([, value]) => value !== undefined);
  const where = wanted.map(([column]) => `${column} = ?`).join(' AND ') || 'TRUE';
  return database.query<Omit<ServiceCredentialRecord, 'password'>>(
    `SELECT ${FIELDS} FROM service_credentials WHERE ${where} ORDER BY id`,
    wanted.map(([, value]) => value),
  );
}

export function remove(id: number): { success: true } {
  if (!database.findById('service_credentials', id)) throw new Error('未找到指定 id 的记录');
  database.delete('service_credentials', id);
  return { success: true };
}

/** Returns how many there were. */
export function removeByNode(nodeId: number): number {
  const { length } = list({ nodeId });
  if (length) database.run('DELETE FROM service_credentials WHERE nodeId = ?', [nodeId]);
  return length;
}
