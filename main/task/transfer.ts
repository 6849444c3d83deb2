import { createWriteStream, openSync, rmSync } from 'node:fs';
import type { Readable } from 'node:stream';
import { pipeline } from 'node:stream/promises';
import type { WebContents } from 'electron';
import { task } from '@bridge/task';
import { tell } from '../core/ipc';
import { translated } from '../core/reason';
import { releaseSavePath, resolveSavePath } from '../core/save-path';
import { startTask, taskManager, type AddLog, type NewTask, type OnProgress } from './manager';

/** Leaves room for the last event in ten a second. */
const EVENT_INTERVAL_MS = 120;
/** Large enough that the network goes on while the disk writes. */
const WRITE_BUFFER = 8 * 1024 * 1024;

export const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(2);

/** What a running task hands to the steps of its work. */
export interface Transfer {
  signal: AbortSignal;
  onProgress: OnProgress;
  addLog: AddLog;
}

/** Reports how many bytes of a file have been moved; a total of 0 is an unknown one. */
export function reportBytes(onProgress: OnProgress, verb: '上传' | '下载', bytes: number, total: number) {
  if (total <= 0) return onProgress(-1, `已${verb} ${megabytes(bytes)} MB`);
  onProgress(
    Math.min(100, Math.round((bytes * 100) / total)),
    `${megabytes(bytes)} / ${megabytes(total)} MB`,
  );
}

const unfinished = new Map<string, Readable>();
let quitting = false;

/** At the program's end: nothing half-written may stay behind under a name that looks complete. */
export function abandonTransfers(): void {
  quitting = true;
  for (const [path, stream] of unfinished) {
    stream.destroy();
    rmSync(path, { force: true });
  }
}

/** Writes a stream into a file. The file is there when all of it has come, and else not at all. */
export async function pipeToFile(
  stream: Readable,
  savePath: string,
  totalSize: number,
  signal?: AbortSignal,
  onProgress?: OnProgress,
): Promise<{ savePath: string; size: number }> {
  let size = 0;
  const count = (piece: Buffer) => {
    size += piece.length;
    if (onProgress) reportBytes(onProgress, '下载', size, totalSize);
  };
  unfinished.set(savePath, stream);
  try {
    signal?.throwIfAborted();
    if (quitting) throw new Error('程序正在退出');
    const file = createWriteStream(savePath, { fd: openSync(savePath, 'w'), highWaterMark: WRITE_BUFFER });
    await pipeline(stream.on('data', count), file, { signal });
    return { savePath, size };
  } catch (error) {
    stream.destroy();
    rmSync(savePath, { force: true });
    throw error;
  } finally {
    unfinished.delete(savePath);
    releaseSavePath(savePath);
  }
}

/** Saves a stream in the downloads folder under a free name and returns the file's path. */
export async function saveDownload(
  stream: Readable,
  name: string,
  totalSize: number,
  { signal, onProgress, addLog }: Transfer,
): Promise<string> {
  try {
    const savePath = resolveSavePath(name);
    addLog(`文件: ${name}`);
    addLog(`保存到: ${savePath}`);
    if (totalSize) addLog(`大小: ${megabytes(totalSize)} MB`);
    await pipeToFile(stream, savePath, totalSize, signal, onProgress);
    addLog('下载完成');
    return savePath;
  } finally {
    // A name that cannot be used fails before anything is read.
    stream.destroy();
  }
}

/** Passes a job's progress on and sends it to the job's window: ten times a second at most, and always the last. */
export function wrapProgress(page: WebContents, taskId: string, onProgress: OnProgress): OnProgress {
  let latest = { progress: 0, message: '' };
  let sentAt = 0;
  let planned: NodeJS.Timeout | undefined;

  function sendLatest(): void {
    planned = undefined;
    sentAt = Date.now();
    const status = taskManager.getTask(taskId)?.status;
    // What comes after the end is sent with the outcome.
    if (status === 'running') tell(page, task.taskOnProgress, { taskId, ...latest, status });
  }

  return (progress, message = '') => {
    onProgress(progress, message);
    latest = { progress, message };
    planned ??= setTimeout(sendLatest, Math.max(0, sentAt + EVENT_INTERVAL_MS - Date.now()));
  };
}

export interface Saved {
  savePath: string;
  /** The task's last message, where the usual one would not do. */
  message?: string;
}

/** Works like a task's job; a download returns where it saved. */
export type TransferJob = (
  taskId: string,
  signal: AbortSignal,
  onProgress: OnProgress,
  addLog: AddLog,
) => Promise<Saved | string | void>;

export interface NewTransfer extends Pick<NewTask, 'name' | 'type' | 'data' | 'logTitle'> {
  /** The window that follows the transfer. */
  page: WebContents;
  job: TransferJob;
}

/** Starts a transfer as a task, returns the task's id at once and sends the outcome to its window. */
export function startTransfer({ page, job, ...named }: NewTransfer): string {
  return startTask({
    ...named,
    async job(taskId, signal, onProgress, addLog) {
      const saved = await job(taskId, signal!, onProgress, addLog).catch((error: unknown) => {
        throw translated(error);
      });
      const { savePath, message }: Partial<Saved> =
        typeof saved === 'string' ? { savePath: saved } : (saved ?? {});
      const record = taskManager.getTask(taskId);
      if (record && savePath) record.data = { ...record.data, savePath };
      return message;
    },
    ended: ({ id, progress, message, status, data: { savePath } }) =>
      tell(page, task.taskOnProgress, {
        taskId: id,
        progress,
        message,
        status,
        ...(typeof savePath === 'string' && { savePath }),
      }),
  });
}
