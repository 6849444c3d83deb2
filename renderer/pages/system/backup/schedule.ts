import type { EngineSegment } from '@/features/databases/types';
import type { BackupSchedule, ScheduleFields, TargetType } from './api';

export const DEFAULT_KEEP = { local: 3, s3: 30 };

export interface ScheduleForm extends Required<Omit<ScheduleFields, 'hours'>> {
  hoursList: number[];
}

const splitHours = (hours?: string) =>
  (hours ?? '')
    .split(',')
    .map((hour) => hour.trim())
    .filter(Boolean);

export const formOf = (schedule?: BackupSchedule): ScheduleForm => ({
  target_type: schedule?.target_type ?? 'container',
  container_name: schedule?.container_name ?? '',
  db_name: schedule?.db_name ?? '',
  hoursList: splitHours(schedule?.hours).map(Number),
  backup_mode: schedule?.backup_mode ?? 'local',
  local_keep: schedule?.local_keep ?? DEFAULT_KEEP.local,
  s3_keep: schedule?.s3_keep ?? DEFAULT_KEEP.s3,
  enabled: schedule ? Boolean(schedule.enabled) : true,
});

export const fieldsOf = (form: ScheduleForm): ScheduleFields => ({
  target_type: form.target_type,
  container_name: form.container_name,
  db_name: form.target_type === 'database' ? form.db_name : '',
  hours: form.hoursList.join(','),
  backup_mode: form.backup_mode,
  local_keep: form.local_keep,
  s3_keep: form.s3_keep,
  enabled: form.enabled,
});

export const engineOf = (container: string): EngineSegment => (container.startsWith('pg') ? 'pg' : 'mysql');

/** The agent's own containers. */
const NEVER_BACKED_UP = ['backup', 'caddy'];

export const canBackUp = (type: TargetType, container: string) =>
  type === 'database'
    ? /mysql/i.test(container) || engineOf(container) === 'pg'
    : !NEVER_BACKED_UP.includes(container);

export const hoursText = ({ hours }: Pick<BackupSchedule, 'hours'>) =>
  splitHours(hours)
    .map((hour) => `${hour}:00`)
    .join(', ') || '-';

export const targetText = ({ target_type, container_name, db_name = '' }: BackupSchedule) =>
  target_type === 'database' ? `${container_name} / ${db_name}` : container_name;

export const typeText = ({ target_type }: BackupSchedule) =>
  target_type === 'container' ? '容器' : '数据库';

const MODE_TEXTS = new Map([
  ['local', '仅本地'],
  ['s3', '仅 S3'],
  ['both', '本地+S3'],
]);
export const modeText = ({ backup_mode }: BackupSchedule) => MODE_TEXTS.get(backup_mode) ?? backup_mode;

export function keepText({ backup_mode, local_keep, s3_keep }: BackupSchedule): string {
  if (backup_mode === 'local') return `本地 ${local_keep}`;
  return backup_mode === 's3' ? `S3 ${s3_keep}` : `${local_keep} / ${s3_keep}`;
}
