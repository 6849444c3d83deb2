import { event, eventEnd, request } from './declare';

export type SyncMode = 'standalone' | 'primary' | 'replica';

/** What a primary publishes with: the credential of its storage, the object there, days that a replica's certificate lasts. */
export interface SyncSettings {
  credentialId: number;
  path: string;
  validityDays: number;
}

export type SyncOutcome = 'ok' | 'error' | 'no_remote' | 'uptodate' | 'ca_changed' | 'newer_remote';

/** How far a desktop is, as primary or replica. Times are ISO-8601 texts. */
interface SyncProgress {
  seq: number;
  lastResult: SyncOutcome | null;
  lastError: string;
  certRemainingHours: number | null;
}

/** Both parts are filled in every mode; the one of the present mode counts. */
export interface SyncStatus {
  mode: SyncMode;
  phase: 'idle' | 'uploading' | 'fetching';
  primary: SyncProgress & {
    configured: boolean;
    settings: SyncSettings | null;
    keyId: string | null;
    keypairCreatedAt: string | null;
    lastUploadAt: string | null;
  };
  replica: SyncProgress & {
    imported: boolean;
    keyId: string | null;
    cloudPath: string | null;
    ready: boolean;
    certNotAfter: string | null;
    lastFetchedAt: string | null;
    /** Data of another certificate authority wait for the operator's word. */
    caChangedPending: boolean;
  };
}

/** The number of an upload, and how many nodes it carries. */
export interface SyncDone {
  seq: number;
  nodes: number;
}
export type SyncBusy = { result: 'busy' };
export type SyncUploaded = SyncDone & { result?: undefined };
/** The storage holds a later upload than this desktop's last, of another primary or from after a backup. */
export type SyncOvertaken = { result: 'newer_remote'; seq: number };
export type SyncApplied = SyncDone & { result: 'ok' };
export type SyncFetched = SyncApplied | SyncBusy | { result: 'no_remote' | 'uptodate' | 'ca_changed' };

export type SyncImportReply =
  | { needConfirm: true; localCount: number }
  | ({ needConfirm: false; restartRecommended: true } & SyncApplied);

export const sync = {
  syncStatus: request<() => SyncStatus>('sync:status'),
  syncEnable:
    request<
      (settings: SyncSettings) => { settings: SyncSettings } & (SyncUploaded | SyncBusy | SyncOvertaken)
    >('sync:enable'),
  /** `removeError` says why the storage object is still there; it is empty when nothing went wrong. */
  syncDisable: request<
    (choice?: { removeRemote?: boolean; purge?: boolean }) => {
      success: true;
      mode: SyncMode;
      removeError: string;
    }
  >('sync:disable'),
  syncResetKeypair: request<() => SyncDone & { keyId: string }>('sync:reset-keypair'),
  /** `replace` is the later upload that the operator agrees to lose. */
  syncTriggerNow:
    request<(choice?: { replace: number }) => SyncUploaded | SyncOvertaken | SyncFetched>('sync:trigger-now'),
  syncConfirmCaChange: request<() => SyncApplied>('sync:confirm-ca-change'),
  syncExportBundle:
    request<(protection: { password: string }) => { canceled: true } | { canceled: false; filePath: string }>(
      'sync:export-bundle',
    ),
  syncImportBundle:
    request<(choice: { password: string; confirmReplace?: boolean }) => { canceled: true } | SyncImportReply>(
      'sync:import-bundle',
    ),
  syncOnStatusChanged: event<(status: SyncStatus) => void>('sync:status-changed'),
  syncOffStatusChanged: eventEnd('sync:status-changed'),
};
