import type { ServerCertBundle } from '@bridge/l2';
import type { NodeCertBundle } from '@bridge/node';
import { hostOf } from '../core/address';
import { database } from '../core/database';
import { inTurn } from '../core/in-turn';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { isReplicaMode } from '../core/sync-mode';
import { dec, enc } from '../secrets/secrets';
import { CLIENT_CERT_RENEW_THRESHOLD_HOURS, getCertExpiry, HOUR } from './expiry';
import { issueCertificate, type KeyAndCertificate } from './issue';
import { readLegacyAuthority, removeLegacyFiles } from './legacy';
import { getIdentity } from './replica-identity';

const CLIENT_CERT_HOURS = 24;
const CA_YEARS = 20;
const SERVER_YEARS = 5;
const CHECK_INTERVAL = 10 * 60_000;
const ORGANIZATION = 'KVR System';

/** What a connection to a node or the L2 master presents and trusts, as PEM texts. */
export interface ClientCertBundle {
  key: string;
  cert: string;
  caCert: string;
}

export interface CaMaterial {
  ca: KeyAndCertificate;
  client: KeyAndCertificate;
}

/** Always of one piece: the client certificate was signed by the authority beside it. */
let material: CaMaterial | null = null;
const oneAtATime = inTurn();

const hoursFromNow = (hours: number) => new Date(Date.now() + hours * HOUR);

/** Local midnight that begins the same day of a later year. */
function midnightAfterYears(years: number): Date {
  const now = new Date();
  return new Date(now.getFullYear() + years, now.getMonth(), now.getDate());
}

const issueAuthority = () =>
  issueCertificate({
    purpose: 'authority',
    commonName: 'KVR Root CA',
    organization: ORGANIZATION,
    notBefore: hoursFromNow(-CLIENT_CERT_RENEW_THRESHOLD_HOURS),
    notAfter: midnightAfterYears(CA_YEARS),
  });

const issueClientCertificate = (ca: KeyAndCertificate) =>
  issueCertificate({
    purpose: 'client',
    commonName: 'KVR Controller',
    organization: ORGANIZATION,
    notBefore: hoursFromNow(-CLIENT_CERT_RENEW_THRESHOLD_HOURS),
    notAfter: hoursFromNow(CLIENT_CERT_HOURS),
    issuer: ca,
  });

function readStoredAuthority(): KeyAndCertificate | null {
  const storedKey = database.getConfig('ca:key');
  const storedCert = database.getConfig('ca:cert');
  if (!storedKey || !storedCert) return null;
  const key = dec(storedKey);
  const cert = dec(storedCert);
  if (!key || !cert) throw new Error('CA 证书数据解密失败');
  return { key, cert };
}

/** Both or neither: a new key beside an old certificate could never sign again. */
function storeAuthority({ key, cert }: KeyAndCertificate): void {
  database.runBatch((engine) => {
    const statement = 'INSERT OR REPLACE INTO config (key, value) VALUES (?, ?)';
    engine.run(statement, ['ca:key', enc(key)]);
    engine.run(statement, ['ca:cert', enc(cert)]);
  });
}

async function migrateFromFiles(): Promise<KeyAndCertificate | null> {
  const ca = await readLegacyAuthority();
  if (!ca) return null;
  storeAuthority(ca);
  logger.info('NodeCA', '已从旧文件迁移 CA 证书到数据库');
  await removeLegacyFiles();
  return ca;
}

async function generateCA(): Promise<KeyAndCertificate> {
  logger.info('NodeCA', '正在生成 CA 证书...');
  const ca = await issueAuthority();
  storeAuthority(ca);
  logger.info('NodeCA', 'CA 证书已生成并存入数据库');
  return ca;
}

async function load(): Promise<CaMaterial> {
  const ca = readStoredAuthority() ?? (await migrateFromFiles()) ?? (await generateCA());
  return { ca, client: await issueClientCertificate(ca) };
}

/** The authority that every node trusts, made at the first start, and the client certificate of this run. */
export async function ensureCA(): Promise<CaMaterial> {
  return material ?? oneAtATime(async () => (material ??= await load()));
}

async function replaceAuthority(): Promise<void> {
  logger.info('NodeCA', '正在重新生成 CA 证书...');
  const ca = await issueAuthority();
  const client = await issueClientCertificate(ca);
  storeAuthority(ca);
  material = { ca, client };
  logger.info('NodeCA', 'CA 证书重新生成完成');
}

/** Nodes and the L2 master refuse the console from now on, until they get certificates of the new authority. */
export const regenerateCA = () => oneAtATime(replaceAuthority);

const renewClientCert = () =>
  oneAtATime(async () => {
    if (!material || !getCertExpiry(material.client.cert).shouldRenew) return;
    const { ca } = material;
    if (getCertExpiry(ca.cert).shouldRenew) {
      logger.warning('NodeCA', 'CA 已过期或即将过期，将重新生成 CA');
      return replaceAuthority();
    }
    logger.info('NodeCA', '正在续期客户端证书...');
    material = { ca, client: await issueClientCertificate(ca) };
    logger.info('NodeCA', '客户端证书续期完成');
  });

/** The identity for a new connection. Ask again for each: it changes every few hours. */
export async function getClientCert(): Promise<ClientCertBundle> {
  if (isReplicaMode()) return getIdentity();
  // After a long sleep the watcher may not have come round yet.
  if (getCertExpiry((await ensureCA()).client.cert).isExpired) await renewClientCert();
  const { ca, client } = await ensureCA();
  return { ...client, caCert: ca.cert };
}

/** In turn with a change of the authority, so that nobody is handed a certificate of one that is gone. */
async function issueServerCertificate(id: number | 'L2', host: string): Promise<ServerCertBundle> {
  await ensureCA();
  return oneAtATime(async () => {
    const { ca } = material!;
    const { key, cert } = await issueCertificate({
      purpose: 'server',
      commonName: `Node ${id}`,
      organization: ORGANIZATION,
      notBefore: new Date(),
      notAfter: midnightAfterYears(SERVER_YEARS),
      host,
      issuer: ca,
    });
    return { caCert: ca.cert, serverCert: cert, serverKey: key };
  });
}

/** A new server certificate for the node's agent. */
export async function getNodeCert(nodeId: number): Promise<NodeCertBundle> {
  const node = database.findById<{ address: string }>('nodes', nodeId);
  if (!node) throw new Error('节点不存在');
  const hostname = hostOf(node.address);
  const { caCert, serverCert, serverKey } = await issueServerCertificate(nodeId, hostname);
  return { nodeId, hostname, caCert, nodeCert: serverCert, nodeKey: serverKey };
}

/** A new server certificate for the L2 master. */
export async function signServerCert(host: string): Promise<ServerCertBundle> {
  if (!host.trim()) throw new Error('hostname 不能为空');
  return issueServerCertificate('L2', host.trim());
}

async function checkClientCert(): Promise<void> {
  try {
    // A replica presents its primary's identity; its own is renewed when it leaves that mode.
    if (material && !isReplicaMode()) await renewClientCert();
  } catch (error) {
    logger.error('ClientCert', `检查客户端证书失败: ${messageOf(error)}`);
  }
}

let watcher: NodeJS.Timeout | null = null;

export function startClientCertWatcher(): void {
  if (watcher) return;
  watcher = setInterval(checkClientCert, CHECK_INTERVAL);
  void checkClientCert();
  logger.info(
    'ClientCert',
    isReplicaMode() ? '副本端模式：跳过客户端证书续签（身份由多端协同提供）' : '客户端证书定时检测已启动',
  );
}
