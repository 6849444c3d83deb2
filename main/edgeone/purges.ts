/*
 * Submits cache purges to EdgeOne and reads the latest ones, with a client made anew for the given
 * credential on each call. Fields missing from a reply become empty text, zero or an empty list.
 */
import type {
  EdgeOnePurge,
  EdgeOnePurgeResult,
  EdgeOnePurgeTask,
  EdgeOnePurgeTaskList,
} from '@bridge/edgeone';
import { createTeoClient, type Teo } from './client';

const PURGE_RECORD_LIMIT = 20;
const PURGE_WINDOW_MS = 24 * 3600_000;

/**
 * Refused targets are returned, not thrown: one refusal of two targets becomes two entries with
 * the same reason.
 */
export async function createPurgeTask(
  credentialId: number,
  zoneId: string,
  { type, targets, method }: EdgeOnePurge,
): Promise<EdgeOnePurgeResult> {
  const client = await createTeoClient(credentialId);
  const reply = await client.CreatePurgeTask({
    ZoneId: zoneId,
    Type: type,
    Targets: targets,
    Method: method,
  });
  // A refusal that names no target must not read as a success.
  const failedList = (reply.FailedList ?? []).flatMap(({ Targets, Reason }) =>
    (Targets?.length ? Targets : ['']).map((target) => ({ target, reason: Reason ?? '' })),
  );
  return { jobId: reply.JobId ?? '', failedList };
}

const toTask = (task: Teo.Task): EdgeOnePurgeTask => ({
  jobId: task.JobId ?? '',
  status: task.Status ?? '',
  target: task.Target ?? '',
  type: task.Type ?? '',
  createTime: task.CreateTime ?? '',
  updateTime: task.UpdateTime ?? '',
});

export async function getPurgeTasks(credentialId: number, zoneId: string): Promise<EdgeOnePurgeTaskList> {
  const client = await createTeoClient(credentialId);
  // A single clock reading serves both ends, which keeps the window at exactly 24 hours.
  const now = Date.now();
  const { TotalCount, Tasks } = await client.DescribePurgeTasks({
    ZoneId: zoneId,
    StartTime: new Date(now - PURGE_WINDOW_MS).toISOString(),
    EndTime: new Date(now).toISOString(),
    Limit: PURGE_RECORD_LIMIT,
    Offset: 0,
  });
  // The total is the service's count and can exceed the 20 records fetched.
  return { total: TotalCount ?? 0, tasks: (Tasks ?? []).map(toTask) };
}
