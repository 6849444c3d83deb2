import { agent, openReply } from '@/lib/agent';
import { path } from '@/lib/path';

export type TargetType = 'container' | 'database';
export type BackupMode = 'local' | 's3' | 'both';

export interface ScheduleFields {
  target_type: TargetType;
  container_name: string;
  /** Empty for a whole container. */
  db_name?: string;
  /** 0 to 23, joined by commas. */
  hours?: string;
  backup_mode: BackupMode;
  /** In the s3 mode, how many copies wait on the node while uploads fail. */
  local_keep: number;
  s3_keep: number;
  enabled: boolean;
}

export interface BackupSchedule extends ScheduleFields {
  id: number | string;
  last_status?: string;
  last_run_at?: string;
  last_message?: string;
}

/** A schedule with the node that listed it: ids repeat from node to node. */
export interface NodeSchedule extends BackupSchedule {
  nodeId: string;
}

export interface BackupS3Status {
  configured: boolean;
  credentialId?: number;
  nodeId?: string;
  createdAt?: string;
  updatedAt?: string;
}

export async function listSchedules(nodeId: string): Promise<NodeSchedule[]> {
  const listed = await agent(nodeId).get<BackupSchedule[] | null>('/backup/schedules', '查询失败');
  return (listed ?? []).map((schedule) => ({ ...schedule, nodeId }));
}

export const createSchedule = (nodeId: string, fields: ScheduleFields) =>
  agent(nodeId).post('/backup/schedules', fields, '操作失败');

export const updateSchedule = ({ nodeId, id }: NodeSchedule, fields: ScheduleFields) =>
  agent(nodeId).put(path`/backup/schedules/${id}`, fields, '操作失败');

export const setScheduleEnabled = ({ nodeId, id }: NodeSchedule, enabled: boolean) =>
  agent(nodeId).put(path`/backup/schedules/${id}`, { enabled }, '切换失败');

export const deleteSchedule = ({ nodeId, id }: NodeSchedule) =>
  agent(nodeId).delete(path`/backup/schedules/${id}`, '删除失败');

export const readS3Status = async (nodeId: string, failed: string): Promise<BackupS3Status> =>
  (await agent(nodeId).get<BackupS3Status | null>('/backup/s3', failed)) ?? { configured: false };

export async function handOverS3(nodeId: string, credentialId: number): Promise<void> {
  openReply(await api.backupUpdateS3({ nodeId, credentialId }), '更新失败');
}

/** Returns how many of the node's schedules still want to upload. */
export async function disableS3(nodeId: string): Promise<number> {
  const data = await agent(nodeId).delete<{ affectedSchedules?: number } | null>('/backup/s3', '禁用失败');
  return data?.affectedSchedules ?? 0;
}
