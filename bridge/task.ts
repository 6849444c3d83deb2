import { event, eventEnd, request } from './declare';

export type TaskStatus = 'pending' | 'running' | 'completed' | 'failed' | 'cancelled';

export interface TaskLogEntry {
  /** ISO-8601, UTC. */
  timestamp: string;
  message: string;
}

/** A long operation of the desktop itself. */
export interface TaskRecord {
  id: string;
  name: string;
  type: string;
  /** What the job works on; never a password or a key. Downloads add `savePath` when they are done. */
  data: Record<string, unknown>;
  status: TaskStatus;
  cancellable: boolean;
  /** 0 to 100; -1 while a transfer runs whose size nobody stated. */
  progress: number;
  message: string;
  /** Oldest first; a long log has lost its beginning. */
  logs: TaskLogEntry[];
  createdAt: string;
  updatedAt: string;
}

export type TaskSummary = Pick<TaskRecord, 'id' | 'name' | 'type' | 'status' | 'createdAt'>;

/** A command and the host that runs it: a stored credential, or the fields of a connection. */
export interface SshTaskParams {
  name?: string;
  command: string;
  /** Through sudo where the login is another. */
  asRoot?: boolean;
  credentialId?: number | string | null;
  host?: string;
  /** 22 without one. */
  port?: number;
  username?: string;
  password?: string;
  /** PEM; used before the password. */
  privateKey?: string;
}

/** Sent to the window that started a transfer. */
export interface TaskProgressEvent {
  taskId: string;
  progress: number;
  message: string;
  status: TaskStatus | undefined;
  /** Only with the last event of a download that succeeded. */
  savePath?: string;
}

export const task = {
  /** Runs a command on a host; returns the task's id. */
  taskCreateSsh: request<(params: SshTaskParams) => string>('task:createSsh'),
  taskList: request<() => TaskSummary[]>('task:list'),
  taskDetail: request<(taskId: string) => TaskRecord | null>('task:detail'),
  taskCancel: request<(taskId: string) => boolean>('task:cancel'),
  taskRemove: request<(taskId: string) => boolean>('task:remove'),
  /** Returns how many were removed. */
  taskClearCompleted: request<() => number>('task:clearCompleted'),
  taskOnProgress: event<(progress: TaskProgressEvent) => void>('task:progress'),
  taskOffProgress: eventEnd('task:progress'),
};
