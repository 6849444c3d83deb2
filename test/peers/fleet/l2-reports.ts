/*
 * Makes up the reports of a fixed set of nodes by arithmetic on their ids, and stores nothing.
 * Summary, list, detail and probe tasks all go through the same helpers, so their figures agree
 * with each other and from one request to the next. Only the times move with the clock.
 */
import { good, Refusal, type Family } from './routes';

const PAGE_SIZE = 20;
const MINUTE = 60_000;
const CHECKS = [
  { name: '官网首页', type: 'http' },
  { name: '数据库端口', type: 'tcp' },
];

/**
 * The ids run from 901 to 923. With 20 rows to a page, the second page of nodes holds three.
 */
const nodeIds = Array.from({ length: 23 }, (_, index) => 901 + index);
/**
 * Two of the ids, 906 and 915, leave a remainder of 6, so 21 nodes are online.
 */
const isOnline = (id: number) => id % 9 !== 6;
/** The same for a node at every reading, and different from node to node. */
const figure = (id: number, salt: number, most: number) => (((id * id * salt) % 997) / 997) * most;
/**
 * An online node was seen 18 seconds ago. An offline one was seen id / 5 minutes ago, which for
 * 906 is about three hours.
 */
const lastSeen = (id: number) => new Date(Date.now() - (isOnline(id) ? 0.3 : id / 5) * MINUTE).toISOString();

/**
 * The offsets keep memory at 20 or more and disk at 10 or more. The largest possible values stay
 * below 92, 86 and 70 percent.
 */
const monitorOf = (id: number) => ({
  cpu_usage: figure(id, 37, 92),
  memory_usage: 20 + figure(id, 53, 66),
  disk_usage: 10 + figure(id, 71, 60),
  upload_mbps: figure(id, 13, 12),
  download_mbps: figure(id, 29, 4),
});

const probeTasksOf = (id: number) =>
  CHECKS.map((check, index) => {
    // The first check fails on 904, 912 and 920, the second on 903, 911 and 919. That makes six
    // failures among 46 tasks, and no node fails both.
    const fails = (id + index) % 8 === 0;
    return {
      node_id: String(id),
      ...check,
      last_status: fails ? 'failed' : 'success',
      last_latency: fails ? 0 : Math.ceil(figure(id + index, 41, 180)),
      fail_count: fails ? 1 + (id % 5) : 0,
      last_run_at: new Date(lastSeen(id)).toLocaleString('sv'),
      last_message: fails ? '连接超时（5s）' : '',
    };
  });
const hasFailed = ({ last_status }: { last_status: string }) => last_status === 'failed';

function pageOf(rows: unknown[], query: URLSearchParams) {
  // Pages count from 1. The total is that of all rows before the cut, so that a pager can tell how
  // many pages there are.
  const page = Number(query.get('page') ?? 1);
  return good(rows.slice((page - 1) * PAGE_SIZE, page * PAGE_SIZE), { total: rows.length });
}

/** What an imagined cluster of a little more than one page has reported to the L2 master. */
export const l2Reports: Family = ({ answer }) => {
  // Added first, so that the two paths with fixed names come before it.
  answer('GET /node/:id', ({ params }) => {
    const id = Number(params.id);
    if (!nodeIds.includes(id)) throw new Refusal('节点不存在', 404);
    const failed = probeTasksOf(id).filter(hasFailed).length;
    // For an offline node the spread of false adds nothing, so device, traffic and probe are
    // absent rather than empty.
    return good({
      online: isOnline(id),
      last_seen: lastSeen(id),
      ...(isOnline(id) && {
        device: { cpu_model: 'Virtual CPU @ 2.60GHz', cores: 4, memory_size_mb: 7936, disk_size_mb: 81_920 },
        monthly_traffic: {
          month: new Date().toISOString().slice(0, 7),
          upload: figure(id, 17, 2000),
          download: figure(id, 19, 300),
        },
        probe: { total: CHECKS.length, success: CHECKS.length - failed, failed },
      }),
    });
  });

  answer('GET /node/summary', () => {
    // Averages are taken over online nodes only, since the list has no monitor figures for the
    // others either.
    const reports = nodeIds.filter(isOnline).map(monitorOf);
    const average = (field: keyof ReturnType<typeof monitorOf>) =>
      reports.reduce((sum, report) => sum + report[field], 0) / reports.length;
    return good({
      total_nodes: nodeIds.length,
      online_nodes: reports.length,
      offline_nodes: nodeIds.length - reports.length,
      cpu_avg: average('cpu_usage'),
      memory_avg: average('memory_usage'),
      disk_avg: average('disk_usage'),
      probe_failed_total: nodeIds.flatMap(probeTasksOf).filter(hasFailed).length,
    });
  });

  answer('GET /node/list', ({ query }) => {
    const nodes = nodeIds.map((id) => ({
      node_id: String(id),
      online: isOnline(id),
      last_seen: lastSeen(id),
      ...(isOnline(id) && { monitor: monitorOf(id) }),
    }));
    return pageOf(nodes, query);
  });

  answer('GET /probe/tasks', ({ query }) => {
    const tasks = nodeIds.flatMap(probeTasksOf);
    return pageOf(query.get('status') === 'failed' ? tasks.filter(hasFailed) : tasks, query);
  });
};
