/*
 * Connects the sync requests of the windows to the functions that do the work, and handles the
 * files of export and import. An import may take two requests: the first reads the bundle and may
 * answer that consent is needed, the second brings the consent and uses the bundle kept in
 * `pendingBundle`.
 */
import { readFile, writeFile } from 'node:fs/promises';
import type { WebContents } from 'electron';
import { sync } from '@bridge/sync';
import { membersOf } from '../core/checks';
import { handle, handleFrom } from '../core/ipc';
import { logger } from '../core/logger';
import { getMode, isPrimaryMode, isReplicaMode } from '../core/sync-mode';
import { showOpenDialog, showSaveDialog } from '../window/file-dialogs';
import { parseBundle, type SyncBundleContent } from './bundle';
import { confirmCaChange, fetchNow } from './fetch';
import { buildExportBundle, disableSync, enablePrimary, importReplicaBundle, resetKeypair } from './modes';
import { getStatus } from './status';
import { uploadNow } from './upload';

const BUNDLE_FILES = { name: 'KVR 协同文件', extensions: ['dat'] };

/** A bundle that waits for the operator's consent to replace the nodes of this desktop. */
let pendingBundle: SyncBundleContent | null = null;

/**
 * A missing password becomes an empty string, not the text "undefined".
 */
const passwordOf = (value: unknown) => String(membersOf(value).password ?? '');

async function exportBundle(page: WebContents, password: string) {
  // Built before the dialog opens, so a failure shows before the operator has chosen a place.
  const bundle = await buildExportBundle(password);
  const { canceled, filePath } = await showSaveDialog(page, {
    title: '导出协同文件',
    defaultPath: 'kvr-sync.dat',
    filters: [BUNDLE_FILES],
  });
  if (canceled || !filePath) return { canceled: true } as const;
  await writeFile(filePath, bundle);
  logger.info('多端协同', `协同文件已导出: ${filePath}`);
  return { canceled: false, filePath } as const;
}

async function importBundle(page: WebContents, password: string, confirmReplace: boolean) {
  const agreed = confirmReplace ? pendingBundle : null;
  // Cleared before anything is awaited, so a bundle can be agreed to once at most, and a cancelled
  // or failed import leaves none behind. With consent the password is not looked at, as the bundle
  // is already open.
  pendingBundle = null;
  if (agreed) return importReplicaBundle(agreed, { confirmReplace: true });

  const { canceled, filePaths } = await showOpenDialog(page, {
    title: '导入协同文件',
    properties: ['openFile'],
    filters: [BUNDLE_FILES, { name: '所有文件', extensions: ['*'] }],
  });
  if (canceled || !filePaths[0]) return { canceled: true } as const;
  const bundle = await parseBundle(await readFile(filePaths[0], 'utf8'), password);
  const answer = await importReplicaBundle(bundle);
  if (answer.needConfirm) pendingBundle = bundle;
  return answer;
}

export function registerSyncIpc(): void {
  handle(sync.syncStatus, getStatus);
  handle(sync.syncEnable, enablePrimary);
  handle(sync.syncDisable, async (choice) => {
    const { removeRemote, purge } = membersOf(choice);
    const removeError = await disableSync({ removeRemote: Boolean(removeRemote), purge: Boolean(purge) });
    return { success: true as const, mode: getMode(), removeError };
  });
  handle(sync.syncResetKeypair, resetKeypair);
  // One request for both roles: a replica fetches, a primary uploads, and a standalone desktop
  // gets an error.
  handle(sync.syncTriggerNow, (choice) => {
    if (isReplicaMode()) return fetchNow();
    if (isPrimaryMode()) return uploadNow({ replace: membersOf(choice).replace });
    throw new Error('当前不在协同模式');
  });
  handle(sync.syncConfirmCaChange, confirmCaChange);
  handleFrom(sync.syncExportBundle, (page, protection) => exportBundle(page, passwordOf(protection)));
  // Consent has to be exactly `true`; a text such as "true" counts as none.
  handleFrom(sync.syncImportBundle, (page, choice) =>
    importBundle(page, passwordOf(choice), membersOf(choice).confirmReplace === true),
  );
}
