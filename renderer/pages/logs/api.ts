import type { LogEntry } from '@bridge/logger';
import { L2_MASTER } from '@/features/l2/place';
import { agent, isSuccess, l2 } from '@/lib/agent';

export const DESKTOP_LOG = 'master';

/** One day of the log of this desktop, of the L2 master, or of a node. */
export async function readLog(source: string, dayOffset: number): Promise<LogEntry[]> {
  const entries =
    source === DESKTOP_LOG
      ? await api.loggerList(dayOffset)
      : await (source === L2_MASTER ? l2(isSuccess) : agent(source)).get(`/log/list?d=${dayOffset}`, {
          failed: '获取日志失败',
          ignoreErrorBody: true,
          timeout: 15_000,
        });
  return Array.isArray(entries) ? entries : [];
}
