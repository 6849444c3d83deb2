import { basename } from 'node:path';
import type { AddLog } from '../task/manager';
import {
  megabytes,
  startTransfer,
  wrapProgress,
  type NewTransfer,
  type Saved,
  type Transfer,
} from '../task/transfer';
import type { UploadItem } from './checks';

/** Starts a task whose window hears of its progress, and returns its id. A download's work returns where it saved. */
export const startStorageTask = (
  task: Omit<NewTransfer, 'job'>,
  work: (transfer: Transfer) => Promise<Saved | string | void>,
): string =>
  startTransfer({
    ...task,
    job: (taskId, signal, onProgress, addLog) =>
      work({ signal, addLog, onProgress: wrapProgress(task.page, taskId, onProgress) }),
  });

export const uploadTaskName = (items: UploadItem[]) =>
  items.length === 1 ? `上传 ${basename(items[0]!.localPath)}` : `批量上传 ${items.length} 个文件`;

export function logUploadStart(localPath: string, size: number, addLog: AddLog): void {
  addLog(`开始上传: ${basename(localPath)}`);
  if (size) addLog(`文件大小: ${megabytes(size)} MB`);
}

/** Logs one line a second and holds back the latest of the others. */
function thinLog(addLog: AddLog) {
  let loggedSecond = 0;
  let held = '';
  const flush = () => {
    if (held) addLog(held);
    held = '';
  };
  return {
    flush,
    add(line: string): void {
      const second = Math.floor(Date.now() / 1000);
      held = line;
      if (second !== loggedSecond) flush();
      loggedSecond = second;
    },
  };
}

/** Uploads the items one after another, each with an equal share of the task's progress. */
export async function uploadItems<Item extends UploadItem>(
  items: Item[],
  { signal, onProgress, addLog }: Transfer,
  upload: (item: Item, transfer: Transfer) => Promise<void>,
): Promise<void> {
  const overall = (completed: number) => Math.round((completed * 100) / items.length);
  const progressLog = thinLog(addLog);

  for (const [index, item] of items.entries()) {
    signal.throwIfAborted();
    const name = basename(item.localPath);
    let isAtEnd = false;
    await upload(item, {
      signal,
      onProgress(progress, message = '') {
        const line = `正在上传: ${name}  ${message}`;
        isAtEnd = progress === 100;
        progressLog.add(line);
        onProgress(overall(index + Math.max(0, progress) / 100), line);
      },
      addLog(line) {
        // The last progress belongs before the item's closing line.
        if (isAtEnd) progressLog.flush();
        addLog(line);
      },
    }).finally(progressLog.flush);
    const count = `${index + 1}/${items.length}`;
    addLog(`已上传: ${name} (${count})`);
    onProgress(overall(index + 1), `${count} 个文件`);
  }
  addLog('批量上传完成');
}
