import type { NodeContainer } from '@/features/containers/types';

/** The engine's name in the agent's paths. */
export type EngineSegment = 'mysql' | 'pg';

/** One MySQL or PostgreSQL container of one node. */
export interface Instance extends NodeContainer {
  engine: EngineSegment;
  /** MySQL's root password. The list and the backups do without it. */
  password?: string;
}

export interface DiscoveredInstance {
  name: string;
  exists: boolean;
  running: boolean;
}

export interface DatabaseServerStatus {
  running?: boolean;
  /** MySQL: the root password that was sent logs in. */
  authValid?: boolean;
  /** MySQL: "starting" until the server accepts connections. */
  authState?: string;
  /** PostgreSQL: the server accepts connections. */
  reachable?: boolean;
  pgState?: string;
}

export interface ManagedDatabaseRecord {
  /** A sync imports whatever the server holds, so this may have any character. */
  dbName: string;
  userName?: string;
  password?: string;
  /** A sync imported the database, and the agent does not know its password. */
  needsReset?: boolean;
  charset?: string;
  collate?: string;
}

export interface NewDatabase {
  dbName: string;
  userName: string;
  userPassword: string;
  /** MySQL only. */
  charset?: string;
  collate?: string;
}

export type DatabaseSyncResult = Partial<Record<'added' | 'kept' | 'removed', unknown[] | null>>;

export interface DatabaseBackupFile {
  name: string;
  /** Bytes. */
  size?: number;
  mtime?: string;
}

export interface DatabaseBackupListing {
  self: DatabaseBackupFile[];
  upload: DatabaseBackupFile[];
}

/** Requests call the listing's `upload` "import". */
export type BackupSource = 'self' | 'import';

export interface PerformancePreset {
  id: string;
  name: string;
  hint: string;
  values?: Record<string, string | undefined>;
}

export interface PerformanceParam {
  key: string;
  unit: string;
}

export interface PerformanceState {
  presets: PerformancePreset[];
  params: PerformanceParam[];
  /** Empty when the server's settings match no preset. */
  currentPresetId: string;
}

export interface PresetApplyResult {
  presetId?: string;
  /** The preset's name. */
  preset?: string;
  /** PostgreSQL only. */
  restartRequired?: boolean;
}
