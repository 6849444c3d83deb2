import { setTimeout as pause } from 'node:timers/promises';
import type { Client, Order } from 'acme-client';
import { nameToCertify, type AcmeApplication } from '@bridge/certificate';
import { messageOf } from '../../core/ipc';
import type { AddLog, OnProgress } from '../../task/manager';
import { createClient } from './account';
import {
  buildTxtHost,
  continueOrder,
  dnsChallengesOf,
  getValidAuthorizations,
  placeOrder,
  refusalOf,
  type DnsChallenge,
} from './order';
import { PendingError, VerdictError, whenDone, whenFree } from './patience';
import { waitForTxt } from './propagation';
import { addTxt, removeTxt, type PublishedTxt } from './txt-records';

/** The CA looks from several places, which a new record reaches later than the resolvers that are asked here. */
const SETTLING_MS = 30_000;

interface Issuance extends Omit<AcmeApplication, 'name'> {
  signal?: AbortSignal;
  onProgress: OnProgress;
  onLog: AddLog;
}

interface IssuedCertificate {
  pem: string;
  key: string;
  domains: string[];
}

function checkpoint({ signal }: Issuance): void {
  if (signal?.aborted) throw new Error('任务已取消');
}

/** Obtains a certificate for one name. Whatever the outcome, the TXT records that it added are removed. */
export async function applyCertificate(issuance: Issuance): Promise<IssuedCertificate> {
  const { mode, onProgress, onLog } = issuance;
  const domains = [nameToCertify(issuance)];
  // By hand, the record is there before the task begins.
  let addedAt = performance.now();
  onLog(`开始申请证书: ${domains.join(', ')}`);
  onProgress(5, '初始化 ACME 客户端');
  const client = await whenFree(createClient, issuance);

  checkpoint(issuance);
  onProgress(10, '创建订单');
  const findOrder = mode === 'manual' ? continueOrder : placeOrder;
  const order = await whenFree(() => findOrder(client, issuance), issuance);
  onLog('订单创建成功');
  const authorizations = await whenFree(() => client.getAuthorizations(order), issuance);
  // The CA remembers a recent validation of the name, and may refuse to repeat it.
  const unproven = authorizations.filter(({ status }) => status !== 'valid');
  const challenges = await dnsChallengesOf(client, unproven);

  const published: PublishedTxt[] = [];
  try {
    if (mode === 'auto') {
      await publish(issuance, challenges, published);
      addedAt = performance.now();
    }
    await awaitPropagation(issuance, challenges, addedAt);
    await validate(issuance, client, order, challenges);
    return await finalize(issuance, client, order, domains);
  } finally {
    await cleanUp(issuance, published);
  }
}

async function publish(issuance: Issuance, challenges: DnsChallenge[], published: PublishedTxt[]) {
  const { credentialId, provider, domain, domainId, host, onProgress, onLog } = issuance;
  if (!credentialId) throw new Error('auto 模式缺少 credentialId');
  if (!provider) throw new Error('auto 模式缺少 provider');
  onProgress(20, '添加 DNS TXT 记录');
  const txtHost = buildTxtHost(host);
  for (const { txtValue: value } of challenges) {
    checkpoint(issuance);
    published.push(await addTxt({ credentialId, provider, domain, domainId, txtHost, value }));
    onLog(`TXT 记录已添加: ${txtHost}.${domain}`);
  }
}

/** Only saves a validation that would come too early: what the resolvers show never stops the issuance. */
async function awaitPropagation(issuance: Issuance, challenges: DnsChallenge[], addedAt: number) {
  const { domain, host, signal, onProgress, onLog } = issuance;
  checkpoint(issuance);
  onProgress(40, '等待 DNS 记录传播');
  const fqdn = `${buildTxtHost(host)}.${domain}`;
  for (const { txtValue } of challenges) {
    onLog(`DoH 自查: ${fqdn}`);
    const isVisible = await waitForTxt(fqdn, txtValue, { signal });
    checkpoint(issuance);
    onLog(isVisible ? 'DNS 记录已传播' : 'DoH 自查超时或不可达，直接提交给 CA');
  }

  const left = addedAt + SETTLING_MS - performance.now();
  if (!challenges.length || left <= 0) return;
  onLog(`CA 会从多个地点查询记录，${Math.ceil(left / 1000)} 秒后提交验证`);
  await pause(left, undefined, { signal });
}

async function validate(issuance: Issuance, client: Client, order: Order, challenges: DnsChallenge[]) {
  const { onProgress, onLog } = issuance;
  checkpoint(issuance);
  onProgress(60, '提交验证');
  for (const { identifier, challenge } of challenges) {
    await whenFree(() => client.completeChallenge(challenge), issuance);
    onLog(`已通知 CA 验证: ${identifier}`);
  }

  onProgress(70, '等待 CA 验证结果');
  const authorizations = await whenDone(() => getValidAuthorizations(client, order), issuance);
  for (const { identifier } of authorizations) onLog(`验证通过: ${identifier.value}`);
}

async function finalize(issuance: Issuance, client: Client, order: Order, domains: string[]) {
  const { onProgress, onLog } = issuance;
  const { createCsr } = await import('./library');
  // The last one: a certificate that the CA has been asked for counts against its limits, so it is kept.
  checkpoint(issuance);
  onProgress(80, '生成证书签名请求');
  const [key, request] = await createCsr({ altNames: domains });

  /** Goes on from wherever the order stands. */
  async function collect(): Promise<string> {
    let current = await client.getOrder(order);
    if (current.status === 'ready') {
      onProgress(85, '提交证书签名请求');
      current = await client.finalizeOrder(current, request);
    }
    onProgress(90, '等待证书签发');
    if (current.status === 'invalid') throw new VerdictError(refusalOf(current.error));
    if (current.status !== 'valid') throw new PendingError();
    return client.getCertificate(current);
  }
  const pem = await whenDone(collect, { onLog });
  onLog('证书签发成功');
  onProgress(100, '完成');
  return { pem, key: key.toString(), domains };
}

async function cleanUp({ onLog }: Issuance, published: PublishedTxt[]) {
  if (published.length) onLog('清理 DNS TXT 记录');
  for (const record of published) {
    try {
      await removeTxt(record);
    } catch (error) {
      onLog(`清理 TXT 记录失败（不影响证书）: ${messageOf(error)}`);
    }
  }
}
