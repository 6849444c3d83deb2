/*
 * Switches encryption on and off for the whole database. Both directions run in one queue, check
 * the state when their turn comes, and change secrets and key records within a single batch. The
 * cached master key lies outside the database, so it is cleared separately whenever the records it
 * came from are gone.
 */
import type { DisableMode } from '@bridge/safe';
import { regenerateCA } from '../certificate/authority';
import { database, type Engine } from '../core/database';
import { inTurn } from '../core/in-turn';
import {
  checkStatus,
  clearCache,
  CRYPTO_KEYS,
  newEncryption,
  recoverWithPassword,
} from '../secrets/master-key';
import type { AddLog, OnProgress } from '../task/manager';
import { CA_KEYS, decryptAllData, encryptAllData, sealAhead, SYNC_SECRET_KEYS, type Report } from './convert';

/** The keys and what they seal change in one batch: whatever happens on the way, every secret stays readable. */
const oneAtATime = inTurn();

/**
 * False also counts as on: the data are sealed, even if this machine cannot open them.
 */
export function refuseWhenOn(): void {
  if (checkStatus() !== null) throw new Error('加密已开启，请先关闭后再重新启用');
}

/**
 * A status of false rules out only the device mode; the password and discarding still work.
 */
export function refuseWhenOff(mode: DisableMode): void {
  const status = checkStatus();
  if (status === null) throw new Error('加密未开启');
  if (mode === 'device' && !status) throw new Error('当前设备无法自动解密，请使用恢复密钥模式');
}

function removeConfigs(engine: Engine, keys: string[]): void {
  for (const key of keys) engine.run('DELETE FROM config WHERE key = ?', [key]);
}

const alsoLogged =
  (onProgress: OnProgress, addLog: AddLog): Report =>
  (progress, message) => {
    onProgress(progress, message);
    addLog(message);
  };

export const enableEncryption = (password: string, onProgress: OnProgress, addLog: AddLog) =>
  oneAtATime(async () => {
    // Repeated inside the queue, as an earlier task may have switched encryption on since the
    // request was checked.
    refuseWhenOn();
    const { masterKey, records } = await newEncryption(password);
    // Done before the batch, whose callback is synchronous and could not pause.
    const seal = await sealAhead(masterKey);
    // Holds back the last tenth for writing: the batch ends at 90, and 100 follows once it has
    // succeeded.
    const report = alsoLogged((progress, message) => onProgress(Math.round(progress * 0.9), message), addLog);
    try {
      database.runBatch(
        (engine) => {
          for (const [key, value] of Object.entries(records))
            engine.run('INSERT INTO config (key, value) VALUES (?, ?)', [key, value]);
          // Opens the master key from the records just inserted, which proves them usable and
          // fills the cache before any secret is sealed.
          if (!checkStatus()) throw new Error('加密初始化验证失败');
          addLog('加密初始化成功，开始批量加密已有数据');
          onProgress(0, '正在加密已有数据...');
          encryptAllData(engine, seal, report);
        },
        { erase: true },
      );
    } catch (error) {
      // The cache is consulted before the salt, so a key left there would be used although its
      // records were never stored.
      clearCache();
      throw error;
    }
    onProgress(100, '所有数据加密完成');
  });

function openEverything(report: Report): void {
  database.runBatch((engine) => {
    // The secrets come first, because opening them may need the key records removed next.
    decryptAllData(engine, report);
    removeConfigs(engine, CRYPTO_KEYS);
  });
  clearCache();
}

/** Leaves names, types and switches of the credentials, and makes a new certificate authority. */
async function discardEverything(report: Report): Promise<void> {
  database.runBatch(
    (engine) => {
      engine.run('DELETE FROM certificates');
      engine.run('DELETE FROM service_credentials');
      engine.run("UPDATE credentials SET config = '{}'");
      removeConfigs(engine, [...CRYPTO_KEYS, ...CA_KEYS, ...SYNC_SECRET_KEYS]);
    },
    { erase: true },
  );
  // Must precede the new authority, or its key could be sealed with a master key that is no longer
  // stored.
  clearCache();
  report(50, '数据已清空，正在重新生成 CA 证书...');
  await regenerateCA();
  report(100, '数据清空完成');
}

export const disableEncryption = (
  mode: DisableMode,
  password: string,
  onProgress: OnProgress,
  addLog: AddLog,
) =>
  oneAtATime(async () => {
    refuseWhenOff(mode);
    const report = alsoLogged(onProgress, addLog);
    if (mode === 'discard') {
      addLog('正在清除加密配置...');
      onProgress(0, '正在清空数据...');
      await discardEverything(report);
    } else {
      if (mode === 'password') {
        addLog('正在验证恢复密钥...');
        // Also stores the master key for this machine, in a write of its own ahead of the batch.
        await recoverWithPassword(password);
        addLog('恢复密钥验证成功');
      }
      onProgress(0, '正在解密数据...');
      openEverything(report);
    }
    onProgress(100, '加密已关闭');
  });
