/*
 * Answers the log list with made-up entries that cycle through four kinds, newest first.
 */
import { good, type Family } from './routes';

const DAY = 24 * 60 * 60_000;
const KINDS = [
  { type: 'info', title: '服务', content: '服务已启动' },
  { type: 'warning', title: '磁盘', content: '根分区已使用 81%' },
  { type: 'error', title: '容器', content: '容器 mysql8 退出，代码 137\n内存不足' },
  { type: 'debug', title: '探测', content: '3 个目标，0 个异常' },
];

export const logRoutes: Family = ({ answer }) => {
  answer('GET /log/list', ({ query }) => {
    const day = Number(query.get('d'));
    // The offset d is zero or negative. Today gives 45 entries and -1 gives 40, stamped a day
    // earlier; each is 61 seconds older than the one before it.
    const entries = Array.from({ length: 45 + day * 5 }, (_, index) => ({
      id: index + 1,
      ...KINDS[index % KINDS.length],
      timestamp: new Date(Date.now() + day * DAY - index * 61_000).toISOString(),
    }));
    return good(entries);
  });
};
