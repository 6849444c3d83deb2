import type { SyncBusy, SyncOvertaken, SyncSettings, SyncUploaded } from '@bridge/sync';
import { membersOf } from '../core/checks';
import { messageOf } from '../core/ipc';
import { parseJson } from '../core/json';
import { logger } from '../core/logger';
import { isPrimaryMode } from '../core/sync-mode';
import { assemblePayload, snapshotCredential } from './assemble';
import { buildEnvelope, isEnvelopeShape, openEnvelope, type SyncEnvelope } from './envelope';
import { running, storageInTurn } from './running';
import { broadcast } from './status';
import {
  getKeypair,
  getSettings,
  getState,
  isLater,
  noteFailure,
  noteState,
  type SyncKeypair,
} from './store';
import { deleteRemote, getRemote, putRemote, type SyncCloudTarget } from './target';
import { afterSleep } from './wake';

const TITLE = '多端协同';
const NOT_PRIMARY = '当前不在主端模式';
const UPLOAD_INTERVAL = 30 * 60_000;
const FIRST_UPLOAD = 5000;
const CHANGE_DEBOUNCE = 3000;

let timer: NodeJS.Timeout | undefined;
let debounce: NodeJS.Timeout | undefined;
let anotherQueued = false;

/** Whether a storage holds only the beginning of an upload that broke off. */
function isBrokenOff(text: string, keyId: string): boolean {
  const beginning = `{"v":1,"keyId":"${keyId}"`;
  return text.startsWith(beginning) || beginning.startsWith(text);
}

/** What lies at the target: null for nothing, or for nothing that could be read. Somebody else's file is refused. */
async function readPublished(target: SyncCloudTarget, keyId: string): Promise<SyncEnvelope | null> {
  const stored = await getRemote(target);
  if (!stored) return null;
  const text = Buffer.from(stored).toString();
  const envelope = parseJson(text);
  if (isEnvelopeShape(envelope)) return envelope;
  if (isBrokenOff(text, keyId)) return null;
  throw new Error('云端路径已被非同步信封的对象占用，请更换路径，或重置协同密钥来覆盖');
}

const NOTHING = { seq: 0, createdAt: '' };

/** The last upload that replicas may have seen. */
async function lastPublished(target: SyncCloudTarget, { keyId, privatePem }: SyncKeypair) {
  const envelope = await readPublished(target, keyId);
  if (!envelope) return NOTHING;
  if (envelope.keyId !== keyId)
    throw new Error('云端路径已被其他密钥的数据占用（另一套主控或重置前旧数据），如确认覆盖请重置协同密钥');
  try {
    return openEnvelope(envelope, privatePem);
  } catch {
    // What does not open here does not open on a replica either.
    return NOTHING;
  }
}

interface UploadChoice {
  /** Whatever lies at the target is replaced. */
  force?: boolean;
  /** The later upload that the operator agrees to lose. */
  replace?: unknown;
}

async function publish(
  keypair: SyncKeypair,
  { path }: SyncSettings,
  { force, replace }: UploadChoice,
): Promise<SyncUploaded | SyncOvertaken> {
  const payload = await assemblePayload(getState().seq + 1);
  const target = { ...payload.cloudCredential!, path };
  const published = force ? NOTHING : await lastPublished(target, keypair);
  if (!isPrimaryMode()) throw new Error(NOT_PRIMARY);
  if (isLater(published) && published.seq !== replace) {
    noteState({ lastResult: 'newer_remote', lastError: '' });
    return { result: 'newer_remote', seq: published.seq };
  }
  payload.seq = Math.max(payload.seq, published.seq + 1);
  const { latest } = getState();
  // The clock may have been set back since.
  if (latest && Date.parse(latest.createdAt) > Date.parse(payload.createdAt))
    payload.createdAt = latest.createdAt;
  const { seq, createdAt, caFp, nodes } = payload;
  // Before it is sent: an upload whose answer is lost must not pass for another primary's.
  noteState({ seq, latest: { seq, createdAt } });
  await putRemote(target, JSON.stringify(buildEnvelope(payload, keypair.publicPem)));
  if (isPrimaryMode()) {
    const { keyId } = keypair;
    noteState({ lastUploadAt: new Date().toISOString(), lastResult: 'ok', lastError: '', caFp, keyId });
  }
  logger.info(TITLE, `云端上传成功 seq=${seq} 节点数=${nodes.length}`);
  return { seq, nodes: nodes.length };
}

export async function uploadNow(choice: UploadChoice = {}): Promise<SyncUploaded | SyncBusy | SyncOvertaken> {
  if (!isPrimaryMode()) throw new Error(NOT_PRIMARY);
  if (running.uploading) return { result: 'busy' };
  running.uploading = true;
  try {
    const keypair = getKeypair();
    if (!keypair)
      throw new Error('协同密钥已随放弃的加密数据删除，请先重新填写同步凭证，再到设置中重置协同密钥');
    const settings = getSettings();
    if (!settings) throw new Error('主端同步设置未配置');
    return await storageInTurn(() => publish(keypair, settings, choice));
  } catch (error) {
    if (isPrimaryMode()) noteFailure(error);
    throw error;
  } finally {
    running.uploading = false;
    broadcast();
    if (anotherQueued) setImmediate(runPrimaryCycle, '补跑变更');
    anotherQueued = false;
  }
}

/** Publishes once more as soon as the running upload has ended. */
export function queueUpload(): void {
  anotherQueued = true;
}

export async function runPrimaryCycle(reason: string): Promise<void> {
  if (!isPrimaryMode()) return;
  try {
    const answer = await uploadNow();
    if (answer.result === 'busy') queueUpload();
    else if (answer.result)
      logger.warning(TITLE, `上传未执行(${reason}): 云端有更新的数据 seq=${answer.seq}`);
    else logger.info(TITLE, `上传成功(${reason}) seq=${answer.seq}`);
  } catch (error) {
    logger.error(TITLE, `上传失败(${reason}): ${messageOf(error)}`);
  }
}

/** A burst of changes gives one upload, shortly after the last of them. */
export function requestUpload(reason = '变更'): void {
  if (!isPrimaryMode()) return;
  clearTimeout(debounce);
  debounce = setTimeout(runPrimaryCycle, CHANGE_DEBOUNCE, reason).unref();
}

export function startPrimary(): void {
  if (timer) return;
  setTimeout(runPrimaryCycle, FIRST_UPLOAD, '启动').unref();
  timer = setInterval(runPrimaryCycle, UPLOAD_INTERVAL, '定时').unref();
  afterSleep(runPrimaryCycle);
  logger.info(TITLE, '主端同步服务已启动');
}

/** Deletes what was published, once a running upload can no longer write it anew. What others put there stays. */
export const withdraw = (settings: SyncSettings): Promise<void> =>
  storageInTurn(async () => {
    const target = { ...snapshotCredential(settings), path: settings.path };
    const text = Buffer.from((await getRemote(target)) ?? '').toString();
    const isOwn = [getKeypair()?.keyId, getState().keyId].some(
      (keyId = '') => isBrokenOff(text, keyId) || membersOf(parseJson(text)).keyId === keyId,
    );
    if (!isOwn) throw new Error('该数据不是用本机密钥上传的，可能属于另一台主端，已原样保留');
    await deleteRemote(target);
  });
