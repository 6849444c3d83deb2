import type { SyncApplied, SyncFetched } from '@bridge/sync';
import { installIdentity, isIdentityExpired } from '../certificate/replica-identity';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { statusOf } from '../core/reason';
import { isReplicaMode } from '../core/sync-mode';
import { applyPayload } from './apply';
import { isEnvelopeShape, openEnvelope } from './envelope';
import { explained } from './explained';
import type { SyncPayload } from './payload';
import { changeInTurn, running } from './running';
import { broadcast } from './status';
import { getReplicaData, getState, isLater, noteFailure, noteState, type ReplicaData } from './store';
import { getRemote } from './target';
import { afterSleep } from './wake';

const TITLE = '多端协同';
const NOT_REPLICA = '当前不在副本端模式';
const FETCH_INTERVAL = 30 * 60_000;
const FIRST_FETCH = 2000;
const FIRST_RETRY = 60_000;

let timer: NodeJS.Timeout | undefined;
let retry: NodeJS.Timeout | undefined;

/** What this desktop follows. Why it follows nobody stands in the status. */
function openReplicaData(): ReplicaData {
  try {
    const replica = getReplicaData();
    if (!replica) throw new Error('副本端协同数据未导入，请在设置中导入协同文件');
    return replica;
  } catch (error) {
    noteFailure(error);
    broadcast();
    throw error;
  }
}

/** With what status a storage has refused; undefined when it did not answer at all. */
const refusalOf = ({ cause }: Error) => statusOf(cause ?? {});

/** This desktop cannot correct a login: it has the one that the primary used last. */
function nameWayOut(error: Error): never {
  if (![401, 403].includes(refusalOf(error) ?? 0)) throw error;
  const { message, cause } = error;
  throw new Error(`${message}。主端可能已更换存储密码，请重新导出并导入协同文件`, { cause });
}

/** What the primary has published last; null while it has published nothing. */
async function readPayload({ cloud, keyId, rsaPrivateKey }: ReplicaData): Promise<SyncPayload | null> {
  const stored = await getRemote(cloud).catch(nameWayOut);
  if (!stored) return null;
  const envelope = explained('云端对象不是有效的 JSON', () => JSON.parse(Buffer.from(stored).toString()));
  if (!isEnvelopeShape(envelope)) throw new Error('云端对象不是有效的同步信封');
  if (envelope.keyId !== keyId)
    throw new Error('私钥与云端数据不匹配：主端可能已重置协同密钥，请重新导出并导入协同文件');
  return openEnvelope(envelope, rsaPrivateKey);
}

async function takeOver(payload: SyncPayload | null): Promise<SyncFetched> {
  const lastFetchedAt = new Date().toISOString();
  const { caFp } = getState();
  if (!payload) {
    noteState({ lastFetchedAt, lastResult: 'no_remote', lastError: '' });
    logger.warning(TITLE, '云端暂无同步数据（主端尚未上传），继续使用本地副本端数据');
    return { result: 'no_remote' };
  }
  if (caFp && caFp !== payload.caFp) {
    running.heldBack = payload;
    noteState({ lastResult: 'ca_changed', lastError: '' });
    logger.warning(TITLE, '云端数据 CA 指纹发生变化，等待用户确认后应用');
    return { result: 'ca_changed' };
  }
  if (!isLater(payload)) {
    noteState({ lastFetchedAt, lastResult: 'uptodate', lastError: '' });
    return { result: 'uptodate' };
  }
  return applyPayload(payload);
}

export async function fetchNow(): Promise<SyncFetched> {
  if (!isReplicaMode()) throw new Error(NOT_REPLICA);
  if (running.fetching) return { result: 'busy' };
  const replica = openReplicaData();
  follow(replica);
  // The storage may take its time, and the operator may leave or follow another primary meanwhile.
  const stillFollows = () => isReplicaMode() && getReplicaData()?.keyId === replica.keyId;
  running.fetching = true;
  try {
    const payload = await readPayload(replica);
    return await changeInTurn(() => {
      if (!stillFollows()) throw new Error('协同设置已变更，本次拉取的数据未应用');
      return takeOver(payload);
    });
  } catch (error) {
    if (stillFollows()) noteFailure(error);
    throw error;
  } finally {
    running.fetching = false;
    broadcast();
  }
}

/** Takes over the data that were held back, now that the operator vouches for their authority. */
export async function confirmCaChange(): Promise<SyncApplied> {
  const applied = await changeInTurn(() => {
    if (!isReplicaMode()) throw new Error(NOT_REPLICA);
    const payload = running.heldBack;
    if (!payload) throw new Error('当前没有待确认的 CA 变更');
    running.heldBack = null;
    logger.info(TITLE, '用户已确认 CA 变更，应用挂起载荷');
    return applyPayload(payload);
  });
  broadcast();
  return applied;
}

/** Whether the next regular fetch would come late. A storage that has refused may lock the login when it is asked often. */
async function fetchAndJudge(reason: string): Promise<boolean> {
  try {
    const { result } = await fetchNow();
    if (result !== 'ok') logger.info(TITLE, `拉取完成(${reason}): ${result}`);
    return isIdentityExpired();
  } catch (error) {
    logger.error(TITLE, `拉取失败(${reason}): ${messageOf(error)}`);
    return refusalOf(error as Error) === undefined;
  }
}

/** Fetches, and again after a growing pause while no node or no storage can be reached. */
export async function runReplicaCycle(reason: string, pause = FIRST_RETRY): Promise<void> {
  if (!isReplicaMode()) return;
  const isUrgent = await fetchAndJudge(reason);
  clearTimeout(retry);
  if (isUrgent && pause < FETCH_INTERVAL)
    retry = setTimeout(runReplicaCycle, pause, reason, pause * 2).unref();
}

const fetchIn = (delay: number, reason: string) => void setTimeout(runReplicaCycle, delay, reason).unref();

/** Nothing new, unless the data could not be read when the program started. */
function follow(replica: ReplicaData): void {
  if (timer) return;
  try {
    installIdentity(replica);
  } catch (error) {
    logger.error(TITLE, `装载副本端身份失败: ${messageOf(error)}`);
  }
  timer = setInterval(runReplicaCycle, FETCH_INTERVAL, '定时').unref();
  afterSleep(runReplicaCycle);
  logger.info(TITLE, '副本端同步服务已启动');
}

/** After each import too: the primary may have published since the file was made. */
export function startReplica(): void {
  follow(openReplicaData());
  fetchIn(FIRST_FETCH, '启动');
}
