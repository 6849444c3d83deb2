import { randomUUID } from 'node:crypto';
import type { TaskRecord, TaskStatus, TaskSummary } from '@bridge/task';
import { messageOf, textOf } from '../core/ipc';
import { logger } from '../core/logger';
import { writeLog } from './log';

export type OnProgress = (progress: number, message?: string) => void;
export type AddLog = (message: string) => void;
/**
 * The job behind a task. `signal` fires when the operator cancels; a task that cannot be cancelled has none. A text
 * that the job returns is the task's last message.
 */
export type TaskExecutor = (
  taskId: string,
  signal: AbortSignal | undefined,
  onProgress: OnProgress,
  addLog: AddLog,
) => Promise<string | void>;

export interface TaskOptions {
  cancellable?: boolean;
}

const CANCELLED = '任务已被用户取消';

const isAbort = (error: unknown) => error instanceof Error && error.name === 'AbortError';
const isOver = (status: TaskStatus) => status !== 'pending' && status !== 'running';

/** The desktop's own long operations, as long as the program runs. */
export class TaskManager {
  _tasks = new Map<string, TaskRecord>();
  _abortControllers = new Map<string, AbortController>();

  createTask(
    name: string,
    type: string,
    data: Record<string, unknown>,
    { cancellable }: TaskOptions = {},
  ): string {
    const now = new Date().toISOString();
    const task: TaskRecord = {
      id: randomUUID(),
      name,
      type,
      data,
      status: 'pending',
      cancellable: cancellable === true,
      progress: 0,
      message: '',
      logs: [],
      createdAt: now,
      updatedAt: now,
    };
    this._tasks.set(task.id, task);
    return task.id;
  }

  getTasks(): TaskSummary[] {
    return [...this._tasks.values()].map(({ id, name, type, status, createdAt }) => ({
      id,
      name,
      type,
      status,
      createdAt,
    }));
  }

  /** The ids of those that the end of the program would cut off. */
  getUnfinished(): string[] {
    return [...this._tasks.values()].filter(({ status }) => !isOver(status)).map(({ id }) => id);
  }

  /** The live record: it changes while the job runs. */
  getTask(id: string): TaskRecord | null {
    return this._tasks.get(id) ?? null;
  }

  clearCompleted(): number {
    const over = [...this._tasks.values()].filter(({ status }) => isOver(status));
    return over.filter(({ id }) => this.removeTask(id)).length;
  }

  removeTask(id: string): boolean {
    if (this._tasks.get(id)?.status === 'running') return false;
    this._abortControllers.delete(id);
    return this._tasks.delete(id);
  }

  cancelTask(id: string): boolean {
    const task = this._tasks.get(id);
    if (!task?.cancellable || isOver(task.status)) return false;
    change(task, { status: 'cancelled', message: CANCELLED });
    this._abortControllers.get(id)?.abort();
    this._abortControllers.delete(id);
    return true;
  }

  /** Settles when the job has ended, however it ended: the outcome stands in the record. */
  async executeTask(id: string, executor: TaskExecutor): Promise<void> {
    const task = this._tasks.get(id);
    if (!task) throw new Error(`任务不存在: ${id}`);
    if (task.status !== 'pending') throw new Error(`任务状态非待执行: ${task.status}`);

    const log = writeLog(task.logs);
    const controller = task.cancellable ? new AbortController() : undefined;
    if (controller) this._abortControllers.set(id, controller);
    let hasEnded = false;
    const onProgress: OnProgress = (progress, message) => {
      // An upload that was refused may still be sending. What a cancelled job still does belongs to its record.
      if (!hasEnded) change(task, { progress, ...(message && { message }) });
    };
    const addLog: AddLog = (message) => {
      log.add(message);
      change(task, {});
    };

    change(task, { status: 'running', message: '任务开始执行' });
    try {
      const message = (await executor(id, controller?.signal, onProgress, addLog)) || '任务执行完成';
      if (!wasCancelled(task)) change(task, { status: 'completed', progress: 100, message });
    } catch (error) {
      if (isAbort(error) || wasCancelled(task)) {
        change(task, { status: 'cancelled', message: CANCELLED });
      } else {
        const message = textOf(error, '任务执行失败');
        log.append(`错误: ${message}`);
        change(task, { status: 'failed', message });
      }
    } finally {
      hasEnded = true;
      this._abortControllers.delete(id);
    }
  }
}

function change(task: TaskRecord, changes: Partial<TaskRecord>): void {
  Object.assign(task, changes, { updatedAt: new Date().toISOString() });
}

/** Asked after waiting, when the operator may have cancelled. */
const wasCancelled = (task: TaskRecord) => task.status === 'cancelled';

export const taskManager = new TaskManager();

export interface NewTask extends TaskOptions {
  name: string;
  type: string;
  /** Shown with the task: no secrets. */
  data: Record<string, unknown>;
  job: TaskExecutor;
  /** The log's title for a failure outside the job; the job's own failure stands in the record. */
  logTitle: string;
  /** Stands before the message of such a failure. */
  logPrefix?: string;
  /** Called with the record when the job has ended, whatever the outcome. */
  ended?: (task: TaskRecord) => void;
}

/** Starts a job in the background and returns its task's id at once. It is cancellable by default. */
export function startTask(newTask: NewTask): string {
  const { name, type, data, job, logTitle, logPrefix = '', cancellable = true, ended } = newTask;
  const id = taskManager.createTask(name, type, data, { cancellable });
  const task = taskManager.getTask(id)!;
  taskManager
    .executeTask(id, job)
    .then(() => ended?.(task))
    .catch((error: unknown) => logger.error(logTitle, logPrefix + messageOf(error)));
  return id;
}
