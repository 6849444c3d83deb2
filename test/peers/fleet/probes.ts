/*
 * Keeps definitions of probe tasks and computes their results from the clock when asked, without
 * timers or stored runs. The last result follows from the age of a task and its interval; the
 * history follows from whole periods of the clock. Both use the same latency formula, so repeated
 * readings of one moment agree. Definitions pass one check on creation and on change.
 */
import { good, Refusal, type Family } from './routes';

const MINUTE = 60_000;
/** A new task has not run until this has passed. */
const FIRST_RUN = 10_000;

interface Definition {
  name: string;
  type: string;
  target: string;
  expect: string;
  timeout: number;
  /**
   * In seconds. It divides both the age of a task and the length of a history point, so it must be
   * above zero.
   */
  interval: number;
  enabled: boolean;
}
type Task = Definition & { id: number; createdAt: number };

const HOST_AND_PORT: [RegExp, string] = [/^\S+:\d+$/, '目标地址应为 host:port'];
const TARGETS: Record<string, [form: RegExp, message: string]> = {
  tcp: HOST_AND_PORT,
  tls_cert: HOST_AND_PORT,
  http: [/^https?:\/\/\S+$/, '目标地址应以 http:// 或 https:// 开头'],
  dns: [/^[\w.-]+$/, '目标地址应为域名'],
};

/**
 * Returns the definition unchanged or throws, so callers can use it inside the expression that
 * stores the task.
 */
function checked(definition: Definition): Definition {
  if (!definition.name) throw new Refusal('任务名称不能为空', 400);
  const rule = TARGETS[definition.type];
  if (!rule) throw new Refusal('不支持的探测类型', 400);
  if (!rule[0].test(definition.target)) throw new Refusal(rule[1], 400);
  return definition;
}

/** Nothing is really probed: a target with "down" in it always fails, the others now and then. */
const isDown = ({ target }: Task) => target.includes('down');

/** 2026-12-21 17:51:19 */
const localTime = (time: number) => new Date(time).toLocaleString('sv');
const rounded = (value: number) => Math.round(value * 100) / 100;
/**
 * A base by id, a slow wave and a fast jitter. Id 3 gives 45, give or take 9. The lowest possible
 * value is 9, which leaves 0 free to mean that no run succeeded.
 */
const latencyAt = ({ id }: Task, time: number) =>
  rounded(18 + 9 * (id % 5) + 6 * Math.sin(time / (230 * MINUTE)) + 3 * Math.sin((time / MINUTE) ** 2));

/**
 * With an interval of 60 and a creation 200 seconds ago, the age is 190 seconds. The last run was
 * then 10 seconds ago, and a target that is down has failed 1 + 3 = 4 times.
 */
function lastResult(task: Task) {
  const age = Date.now() - task.createdAt - FIRST_RUN;
  if (age < 0) return { last_status: 'never', last_latency: 0, fail_count: 0 };
  const period = task.interval * 1000;
  const time = Date.now() - (age % period);
  const last_run_at = localTime(time);
  if (isDown(task)) {
    const fail_count = 1 + Math.floor(age / period);
    return { last_status: 'failed', last_latency: 0, last_message: '连接被拒绝', last_run_at, fail_count };
  }
  const last_latency = task.type === 'tls_cert' ? 62 : Math.round(latencyAt(task, time));
  return { last_status: 'success', last_latency, last_run_at, fail_count: 0 };
}

const RANGES: Record<string, { points: number; minutes: number }> = {
  '30m': { points: 30, minutes: 1 },
  '24h': { points: 144, minutes: 10 },
  '48h': { points: 144, minutes: 20 },
  '7d': { points: 168, minutes: 60 },
};

/** The history of a task as if it had always run. */
function metricsOf(task: Task, range: string) {
  if (!RANGES[range]) throw new Refusal('不支持的时间范围', 400);
  const { points, minutes } = RANGES[range];
  // Runs in one point: ten for 10 minutes at an interval of 60 seconds. Rounding up gives at least
  // one when the interval is longer than the point.
  const runs = Math.ceil((minutes * 60) / task.interval);
  // Counts whole periods since the epoch, so the points keep their times and values between
  // readings until a new period begins.
  const newest = Math.floor(Date.now() / (minutes * MINUTE));
  const series = Array.from({ length: points }, (_, index) => {
    const period = newest - points + 1 + index;
    const time = period * minutes * MINUTE;
    // A healthy task has one failed run in every 29th period.
    const failed = isDown(task) ? runs : Number(period % 29 === 0);
    // Where a point has a single run, that one failure leaves nothing to average, hence 0.
    const latency_avg = failed === runs ? 0 : latencyAt(task, time);
    // Cuts "2026-12-21 17:51:19" to "17:51" for the shortest range and to "12-21 17:51" for the
    // others.
    return { time: localTime(time).slice(range === '30m' ? 11 : 5, 16), latency_avg, failed };
  });

  const total = points * runs;
  const failed = series.reduce((sum, point) => sum + point.failed, 0);
  // flatMap drops the empty arrays, and with them the points without a successful run. The sort is
  // needed for min, max and p95, which are read by position.
  const latencies = series.flatMap((point) => point.latency_avg || []).sort((a, b) => a - b);
  // Of 144 latencies, p95 is the one at index 136. If every run failed the list is empty and all
  // four values are 0.
  const latency = {
    avg: rounded(latencies.reduce((sum, value) => sum + value / latencies.length, 0)),
    min: latencies[0] ?? 0,
    max: latencies.at(-1) ?? 0,
    p95: latencies[Math.floor(latencies.length * 0.95)] ?? 0,
  };
  const success = total - failed;
  return { summary: { uptime: (success / total) * 100, latency, success, failed, total }, series };
}

/** A node's probe tasks with their results. */
export const probes: Family = ({ answer }) => {
  const tasks = new Map<number, Task>();
  // Only ever counts up, so the id of a deleted task isn't given to another.
  let lastId = 0;
  function find(id?: string): Task {
    const task = tasks.get(Number(id));
    if (!task) throw new Refusal('探测任务不存在', 404);
    return task;
  }

  answer('GET /probe/tasks', ({ query }) =>
    good(
      [...tasks.values()].map((task) =>
        query.get('option') === 'dropdown'
          ? { id: task.id, name: task.name, type: task.type }
          : { ...task, ...lastResult(task) },
      ),
    ),
  );
  answer('POST /probe/tasks', ({ body }) => {
    // The id and the creation time come after the spread, so a body can't choose them.
    const task = { ...checked(body), id: ++lastId, createdAt: Date.now() };
    tasks.set(task.id, task);
    return good(task);
  });
  // An unknown id is refused before the body is checked, and an invalid body throws before
  // anything is assigned.
  answer('PUT /probe/tasks/:id', ({ params, body }) => good(Object.assign(find(params.id), checked(body))));
  answer('DELETE /probe/tasks/:id', ({ params }) => {
    tasks.delete(find(params.id).id);
    return good();
  });
  answer('GET /probe/tasks/:id/metrics', ({ params, query }) =>
    good(metricsOf(find(params.id), query.get('range') ?? '')),
  );
};
