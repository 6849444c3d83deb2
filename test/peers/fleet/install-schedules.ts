import type { Page } from 'playwright-core';

const USUAL = { db_name: '', backup_mode: 'local', local_keep: 3, s3_keep: 30, enabled: true };

/** The stand-in takes the outcome of a last run from the request too. */
const SCHEDULES = [
  { container_name: 'redis', hours: '3', last_status: 'success', last_run_at: '2026-12-26 03:00:04' },
  {
    container_name: 'mysql8',
    hours: '0,6,12,18',
    local_keep: 8,
    last_status: 'failed',
    last_run_at: '2026-12-26 12:00:31',
    last_message: '写入备份文件失败: 磁盘空间不足',
  },
  { container_name: 'pg18', hours: '9,12,18,22', enabled: false },
];

/** Gives a node that has had `installDatabases` a backup schedule for each of those containers. */
export async function installSchedules(page: Page, nodeId: number): Promise<void> {
  for (const schedule of SCHEDULES)
    await page.evaluate(
      ({ nodeId, body }) => api.transportHttp(nodeId, { method: 'POST', path: '/backup/schedules', body }),
      { nodeId, body: { target_type: 'container', ...USUAL, ...schedule } },
    );
}
