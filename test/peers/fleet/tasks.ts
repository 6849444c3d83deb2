import { randomUUID } from 'node:crypto';
import { good, Refusal, type Family } from './routes';

export interface PeerTask {
  id: string;
  name: string;
  type: string;
  status: 'pending' | 'running' | 'completed' | 'failed' | 'cancelled';
  cancellable: boolean;
  progress: number;
  message: string;
  data: Record<string, unknown>;
  logs: { timestamp: string; message: string }[];
  createdAt: string;
}

export interface TaskPlan {
  name?: string;
  data?: Record<string, unknown>;
  /** By default it is. */
  cancellable?: boolean;
  /** How long it takes. */
  milliseconds?: number;
  /** Ends the task as failed, with this message. */
  fails?: string;
  /** What the operation leaves behind. If it throws, the task fails. */
  done?: () => void;
}

const STEPS = 5;

/** Long operations that go on by themselves. */
export function keepTasks() {
  const tasks = new Map<string, PeerTask>();
  const timers = new Set<NodeJS.Timeout>();
  let paused = false;

  const log = (task: PeerTask, message: string) =>
    task.logs.push({ timestamp: new Date().toISOString(), message });

  function finish(task: PeerTask, { fails, done }: TaskPlan): void {
    let failure = fails;
    try {
      if (!fails) done?.();
    } catch (error) {
      failure = (error as Error).message;
    }
    task.status = failure ? 'failed' : 'completed';
    task.message = failure ?? '任务执行完成';
    log(task, task.message);
  }

  return {
    all: () => [...tasks.values()],
    get: (id: string) => tasks.get(id),
    remove: (id: string) => tasks.delete(id),
    /** Starts one and returns its id. */
    start(type: string, plan: TaskPlan = {}): string {
      const task: PeerTask = {
        id: randomUUID(),
        name: plan.name ?? type,
        type,
        status: 'running',
        cancellable: plan.cancellable ?? true,
        progress: 0,
        message: '任务开始执行',
        data: plan.data ?? {},
        logs: [],
        createdAt: new Date().toISOString(),
      };
      tasks.set(task.id, task);
      const timer = setInterval(
        () => {
          if (paused) return;
          if (task.status === 'running') {
            task.progress += 100 / STEPS;
            task.message = `第 ${Math.round((task.progress * STEPS) / 100)} 步，共 ${STEPS} 步`;
            log(task, task.message);
            if (task.progress >= 100) finish(task, plan);
          }
          if (task.status === 'running') return;
          clearInterval(timer);
          timers.delete(timer);
        },
        (plan.milliseconds ?? 3000) / STEPS,
      );
      timers.add(timer);
      return task.id;
    },
    /** Lets no task go on until `resume`, for tests of what happens while one runs. */
    pause: () => void (paused = true),
    resume: () => void (paused = false),
    stop: () => timers.forEach(clearInterval),
  };
}
export type Tasks = ReturnType<typeof keepTasks>;

export const taskRoutes: Family = ({ answer, tasks }) => {
  function known(id = ''): PeerTask {
    const task = tasks.get(id);
    if (!task) throw new Refusal('任务不存在', 404);
    return task;
  }

  answer('GET /tasks', () =>
    good(tasks.all().map(({ id, name, type, status, createdAt }) => ({ id, name, type, status, createdAt }))),
  );
  answer('DELETE /tasks', () => {
    const over = tasks.all().filter(({ status }) => status !== 'running' && status !== 'pending');
    over.forEach(({ id }) => tasks.remove(id));
    return good(undefined, { count: over.length });
  });
  answer('GET /tasks/:id', ({ params }) => good(known(params.id)));
  answer('DELETE /tasks/:id', ({ params }) => {
    if (known(params.id).status === 'running') throw new Refusal('运行中的任务不能删除');
    tasks.remove(params.id!);
    return good();
  });
  answer('POST /tasks/:id/cancel', ({ params }) => {
    const task = known(params.id);
    if (task.status !== 'running') throw new Refusal('任务已结束');
    task.status = 'cancelled';
    task.message = '任务已被用户取消';
    return good();
  });
};
