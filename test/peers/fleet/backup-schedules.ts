/*
 * Keeps schedules and one S3 target in the closure, so each call of the family starts empty.
 * Changes to a schedule pass through `find`, which answers an unknown id with 404, and `store`,
 * which saves and returns it.
 */
import { good, Refusal, type Family } from './routes';

interface Schedule {
  id: number;
  container_name: string;
  backup_mode: string;
}

/**
 * Any mode other than `local` counts, a missing one included.
 */
const uploads = ({ backup_mode }: Schedule) => backup_mode !== 'local';

/** A node's backup schedules and its S3 target. It keeps them, but runs none. */
export const backupSchedules: Family = ({ answer, containers }) => {
  const schedules = new Map<string, Schedule>();
  let lastId = 0;
  let target: { credentialId: number; nodeId: string; createdAt: string; updatedAt: string } | undefined;

  function find(id = ''): Schedule {
    const schedule = schedules.get(id);
    if (!schedule) throw new Refusal('定时备份任务不存在', 404);
    return schedule;
  }

  function store(schedule: Schedule) {
    containers.get(schedule.container_name);
    // Keyed by text, because the id in a path arrives as text.
    schedules.set(String(schedule.id), schedule);
    return good(schedule);
  }

  answer('GET /backup/schedules', () => good([...schedules.values()]));
  answer('POST /backup/schedules', ({ body }) => {
    if (uploads(body) && !target) throw new Refusal('尚未配置 S3 存储', 400);
    // The body may replace the run fields but not the id, which comes last. `lastId` only grows,
    // so a deleted id is not given out again.
    return store({ last_status: 'never', last_run_at: '', last_message: '', ...body, id: ++lastId });
  });
  answer('PUT /backup/schedules/:id', ({ params, body }) => store({ ...find(params.id), ...body }));
  answer('DELETE /backup/schedules/:id', ({ params }) => {
    schedules.delete(String(find(params.id).id));
    return good();
  });

  // Spreading an undefined target adds nothing, which leaves `configured: false` alone.
  answer('GET /backup/s3', () => good({ configured: Boolean(target), ...target }));
  answer('PUT /backup/s3', ({ body: { credentialId, nodeId, s3 } }) => {
    // Reports the first lacking name in this order; an empty string lacks too. The S3 values are
    // checked but not kept, so the GET cannot return them.
    const lacking = ['endpoint', 'accessKeyId', 'secretAccessKey', 'bucket'].find((name) => !s3[name]);
    if (lacking) throw new Refusal(`S3 配置缺少 ${lacking}`, 400);
    const now = new Date().toISOString();
    // Replacing the target keeps its first `createdAt`; deleting it starts afresh.
    target = { credentialId, nodeId, createdAt: target?.createdAt ?? now, updatedAt: now };
    return good();
  });
  answer('DELETE /backup/s3', () => {
    target = undefined;
    return good({ affectedSchedules: [...schedules.values()].filter(uploads).length });
  });
};
