import { agent } from '@/lib/agent';
import { path } from '@/lib/path';

export type BackupKind = 'full' | 'config';

/** Container and file name together name one backup of a node. */
export interface ContainerBackupEntry {
  container: string;
  fileName: string;
  /** Anything but "full" holds the configuration only. */
  type: string;
  /** Bytes. */
  size: number;
  time: string;
}

export interface RestoreChoice {
  type: BackupKind;
  keepOldData: boolean;
}

type Started = { taskId?: string } | undefined;

const timeout = 10_000;

export const kindOf = ({ type }: ContainerBackupEntry): BackupKind => (type === 'full' ? 'full' : 'config');

/** An empty name lists the backups of every container. */
export async function listBackups(nodeId: string, container: string): Promise<ContainerBackupEntry[]> {
  const data = await agent(nodeId).get<{ backups?: ContainerBackupEntry[] | null } | undefined>(
    container ? path`/backups?container=${container}` : '/backups',
    { timeout, failed: '获取备份列表失败' },
  );
  return data?.backups ?? [];
}

export const createBackup = (nodeId: string, container: string, type: BackupKind) =>
  agent(nodeId).post<Started>('/backups/create', { container, type }, { timeout, failed: '创建备份失败' });

export const restoreBackup = (
  nodeId: string,
  { container, fileName }: ContainerBackupEntry,
  { type, keepOldData }: RestoreChoice,
) =>
  agent(nodeId).post<Started>(
    '/backups/restore',
    { container, fileName, type, keepOldData: type === 'config' || keepOldData },
    { timeout: 15_000, failed: '还原失败' },
  );

export const deleteBackup = (nodeId: string, { container, fileName }: ContainerBackupEntry) =>
  agent(nodeId).delete(path`/backups?container=${container}&fileName=${fileName}`, {
    timeout,
    failed: '删除失败',
  });
