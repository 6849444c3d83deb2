/*
 * Moves this desktop between standalone, primary and replica mode. Changes of mode run inside
 * changeInTurn, while the upload or removal that follows is awaited after the turn has ended. A
 * primary owns the key pair and exports it in a bundle; importing that bundle stores its keys and
 * storage access, applies its payload and makes the machine a replica.
 */
import { setTimeout as wait } from 'node:timers/promises';
import type {
  SyncBusy,
  SyncDone,
  SyncImportReply,
  SyncOvertaken,
  SyncSettings,
  SyncUploaded,
} from '@bridge/sync';
import { clearIdentity } from '../certificate/replica-identity';
import { messageOf } from '../core/ipc';
import { logger } from '../core/logger';
import { onSharedChange } from '../core/sync-changes';
import {
  isPrimaryMode,
  isReplicaMode,
  MODE_PRIMARY,
  MODE_REPLICA,
  MODE_STANDALONE,
  setMode,
} from '../core/sync-mode';
import { applyPayload } from './apply';
import { assemblePayload } from './assemble';
import { buildBundle, type SyncBundleContent } from './bundle';
import { runReplicaCycle, startReplica } from './fetch';
import { generateRsaKeyPair } from './key-pair';
import { changeInTurn, running } from './running';
import { broadcast } from './status';
import {
  countLocalNodes,
  getKeypair,
  getSettings,
  getState,
  purgeReplicaData,
  saveSettings,
  setKeypair,
  setReplicaData,
} from './store';
import { queueUpload, requestUpload, startPrimary, uploadNow, withdraw } from './upload';

const TITLE = '多端协同';
const RESET_RETRIES = 5;

/** Takes up what the sync mode asks for: uploads on a primary, fetches on a replica. */
export function startSync(): void {
  // Registered in every mode and ahead of the try, so it holds even when the service below fails
  // to start.
  onSharedChange(requestUpload);
  try {
    if (isPrimaryMode()) startPrimary();
    if (isReplicaMode()) startReplica();
  } catch (error) {
    logger.error(TITLE, `同步服务启动失败: ${messageOf(error)}`);
  }
}

/** What sync keeps may have become readable with the other secrets, or have gone with them. */
export function resumeSync(): void {
  const reason = '数据加密变更';
  broadcast();
  // Neither call is preceded by a look at the mode, and the fetch is left to run while the caller
  // goes on.
  requestUpload(reason);
  void runReplicaCycle(reason);
}

async function renewKeypair(): Promise<string> {
  const pair = await generateRsaKeyPair();
  setKeypair({ ...pair, createdAt: new Date().toISOString() });
  return pair.keyId;
}

/** The mode and the settings stay when the first upload fails; the status then says why. */
export async function enablePrimary(
  input: unknown,
): Promise<{ settings: SyncSettings } & (SyncUploaded | SyncBusy | SyncOvertaken)> {
  const settings = await changeInTurn(async () => {
    // Checked inside the turn, so that no other change in turn can switch the mode between check
    // and use.
    if (isReplicaMode()) throw new Error('副本端模式不能开启主端同步，请先恢复独立模式');
    const saved = saveSettings(input);
    // A stored pair is kept, so bundles exported with it still open what is uploaded from now on.
    if (!getKeypair()) {
      await renewKeypair();
      logger.info(TITLE, '已生成协同 RSA 密钥对');
    }
    // Comes after settings and key pair: if either fails, the mode is still the old one.
    setMode(MODE_PRIMARY);
    startPrimary();
    return saved;
  });
  const answer = await uploadNow();
  // The upload under way may have begun before these settings were saved, so another one is
  // queued.
  if (answer.result === 'busy') queueUpload();
  return { settings, ...answer };
}

/** Returns why the storage object is still there; empty when it is gone or was to stay. */
export async function disableSync({ removeRemote = false, purge = false }): Promise<string> {
  // Read before the mode changes, since isPrimaryMode() would be false afterwards and nothing
  // would be withdrawn.
  const published = removeRemote && isPrimaryMode() ? getSettings() : null;
  await changeInTurn(() => {
    setMode(MODE_STANDALONE);
    clearIdentity();
    running.heldBack = null;
    if (purge) purgeReplicaData();
  });
  let removeError = '';
  if (published) {
    try {
      // By now the machine is standalone. A failure here is returned as text and does not undo
      // that.
      await withdraw(published);
    } catch (error) {
      removeError = messageOf(error);
      logger.warning(TITLE, `删除云端对象失败: ${removeError}`);
    }
  }
  logger.info(TITLE, '已退出协同模式');
  broadcast();
  return removeError;
}

/** Every bundle that was exported before is worthless afterwards. */
export async function resetKeypair(): Promise<SyncDone & { keyId: string }> {
  if (!isPrimaryMode()) throw new Error('仅主端可重置协同密钥');
  // The new pair is stored before the upload, so it stays in place even if the upload throws.
  const keyId = await renewKeypair();
  let answer = await uploadNow({ force: true });
  // Five retries one second apart make six attempts at most. Only an answer with a result, such as
  // busy, is tried again; an error ends the loop at once.
  for (let retry = 0; answer.result && retry < RESET_RETRIES; retry++) {
    await wait(1000);
    answer = await uploadNow({ force: true });
  }
  if (answer.result) throw new Error('上传通道持续繁忙，云端尚未以新密钥重传，请稍后重新执行重置');
  logger.info(TITLE, '协同密钥已重置，旧导出文件全部失效');
  return { keyId, seq: answer.seq, nodes: answer.nodes };
}

export async function buildExportBundle(password: string): Promise<string> {
  if (!isPrimaryMode()) throw new Error('仅主端可导出协同文件');
  const keypair = getKeypair();
  if (!keypair) throw new Error('协同密钥对尚未生成');
  const settings = getSettings();
  if (!settings) throw new Error('主端同步设置未配置');
  // Before the first upload seq is 0, which validatePayload refuses, so the export then carries 1.
  const payload = await assemblePayload(getState().seq || 1);
  // The private key and the storage credential both go in, enough to fetch and open later uploads,
  // so the password is what guards them.
  return buildBundle(
    {
      v: 1,
      exportedAt: new Date().toISOString(),
      keyId: keypair.keyId,
      rsaPrivateKey: keypair.privatePem,
      payload,
      cloud: { ...payload.cloudCredential!, path: settings.path },
    },
    password,
  );
}

/** Makes this desktop a replica. Nodes of its own are replaced only with the operator's consent. */
export async function importReplicaBundle(
  { keyId, rsaPrivateKey, payload, cloud }: SyncBundleContent,
  { confirmReplace = false } = {},
): Promise<SyncImportReply> {
  const answer = await changeInTurn(async (): Promise<SyncImportReply> => {
    if (isPrimaryMode()) throw new Error('本机正开启主端同步，请先关闭后再导入');
    // The nodes of a replica came from a primary, so a repeated import needs no consent.
    const localCount = isReplicaMode() ? 0 : countLocalNodes();
    // Returns before anything is stored; the caller can ask and call again with confirmReplace.
    if (localCount && !confirmReplace) return { needConfirm: true, localCount };
    // Compared while the state still describes the old data. A machine that was no replica counts
    // as coming from another fleet.
    const otherFleet = !isReplicaMode() || getState().caFp !== payload.caFp;
    const { caCert, syncCert, syncKey } = payload;
    setReplicaData({ keyId, rsaPrivateKey, caCert, syncCert, syncKey, cloud });
    running.heldBack = null;
    const applied = await applyPayload(payload, { otherFleet });
    // Last, so that a payload that fails to apply does not switch the mode.
    setMode(MODE_REPLICA);
    return { needConfirm: false, restartRecommended: true, ...applied };
  });
  if (answer.needConfirm) return answer;
  startReplica();
  logger.info(TITLE, `协同文件导入完成（${answer.nodes} 个节点）`);
  broadcast();
  return answer;
}
