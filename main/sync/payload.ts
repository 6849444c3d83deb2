/*
 * Defines and checks the data that a primary hands to its replicas. buildPayload adds the version,
 * the time and the CA fingerprint and sends the result through validatePayload, which throws at
 * the first defect. Nodes, L2 settings and the storage credential come back as newly built
 * objects, not as the ones passed in.
 */
import type { CredentialConfig } from '@bridge/credential';
import type { L2Config } from '@bridge/l2';
import type { NodeRecord } from '@bridge/node';
import { isPem } from '../certificate/replica-identity';
import { isObject, isPort, membersOf } from '../core/checks';
import { NODE_TYPES } from '../node/checks';
import { fingerprintPem } from './key-pair';

export interface StorageCredential {
  type: 's3' | 'webdav';
  config: CredentialConfig;
}

/** What a primary publishes and a replica takes over. */
export interface SyncPayload {
  v: 1;
  /** Counts the primary's uploads. */
  seq: number;
  createdAt: string;
  caCert: string;
  /**
   * Derived from caCert by fingerprintPem; an import compares it to tell whether the data belong
   * to another fleet.
   */
  caFp: string;
  syncCert: string;
  syncKey: string;
  nodes: NodeRecord[];
  l2: Omit<L2Config, 'updatedAt'> | null;
  cloudCredential: StorageCredential | null;
}

export const isStorageType = (type: unknown): type is StorageCredential['type'] =>
  type === 's3' || type === 'webdav';

/**
 * Null and undefined become empty text, and a number its digits, so a type of 1 matches '1'.
 */
const text = (value: unknown) => String(value ?? '');

/**
 * Builds a record of these six members alone; anything else in a node is dropped.
 */
function checkNode(value: unknown, index: number): NodeRecord {
  const { id, type, address, remark, version, updatedAt } = membersOf(value);
  const wrong = (member: string) => new Error(`nodes[${index}].${member} 非法`);
  // Number() lets '7' through as 7. A missing id gives NaN and fails, as do 0 and 1.5.
  if (!Number.isSafeInteger(Number(id)) || Number(id) <= 0) throw wrong('id');
  const knownType = NODE_TYPES.find((known) => known === text(type));
  if (!knownType) throw wrong('type');
  if (!text(address) || text(address).length > 255) throw wrong('address');
  return {
    id: Number(id),
    type: knownType,
    address: text(address),
    remark: text(remark),
    version: text(version),
    updatedAt: text(updatedAt),
  };
}

function checkL2(value: unknown): SyncPayload['l2'] {
  // Absent settings are valid and become null; only settings that are there must be complete.
  if (!value) return null;
  const { host, mtlsPort, agentPort } = membersOf(value);
  if (!host || typeof host !== 'string') throw new Error('载荷 l2.host 非法');
  if (!isPort(mtlsPort) || !isPort(agentPort)) throw new Error('载荷 l2 端口非法');
  return { host, mtlsPort, agentPort };
}

function checkCredential(value: unknown): StorageCredential | null {
  if (!value) return null;
  const { type, config } = membersOf(value);
  if (!isStorageType(type)) throw new Error('载荷云凭据类型非法');
  if (!isObject(config)) throw new Error('载荷云凭据配置非法');
  return { type, config };
}

/** Primary and replica check by the same rules. Members that this version does not know pass through. */
export function validatePayload(value: unknown): SyncPayload {
  if (!isObject(value)) throw new Error('载荷缺失');
  const payload = value as unknown as SyncPayload;
  // Comes before the other members are checked, so that a later format leads to the advice to
  // upgrade and not to a complaint about a member.
  if (payload.v !== 1) throw new Error(`不支持的载荷版本 v=${payload.v}，请升级主控程序`);
  if (!Number.isSafeInteger(payload.seq) || payload.seq <= 0) throw new Error('载荷 seq 非法');
  for (const member of ['caCert', 'syncCert', 'syncKey'] as const)
    if (!isPem(payload[member])) throw new Error(`载荷字段 ${member} 不是有效的 PEM`);
  // Has to follow the PEM check, because fingerprintPem calls string methods on the certificate.
  if (payload.caFp !== fingerprintPem(payload.caCert)) throw new Error('载荷 CA 指纹与 CA 证书不匹配');
  if (!Array.isArray(payload.nodes)) throw new Error('载荷 nodes 不是数组');
  // The spread goes first, so the checked members below replace the raw ones.
  return {
    ...payload,
    nodes: payload.nodes.map(checkNode),
    l2: checkL2(payload.l2),
    cloudCredential: checkCredential(payload.cloudCredential),
  };
}

/**
 * The three members left out are set by buildPayload itself, so a caller cannot pass a fingerprint
 * that does not fit.
 */
type PayloadParts = Omit<SyncPayload, 'v' | 'createdAt' | 'caFp'>;

export function buildPayload({ seq, caCert, syncCert, syncKey, nodes, l2, cloudCredential }: PayloadParts) {
  return validatePayload({
    v: 1,
    seq,
    createdAt: new Date().toISOString(),
    caCert,
    caFp: fingerprintPem(caCert),
    syncCert,
    syncKey,
    nodes,
    l2,
    cloudCredential,
  });
}
