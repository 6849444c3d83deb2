/*
 * Opens downloaded files, or shows them in their folder, for paths that a page sends.
 * `isDownloaded` compares such a path with the finished downloads of the browser and of the task
 * manager, and a path in neither list is logged and ignored. `openFolder` needs no such check, as
 * its path comes from the app.
 */
import { app, shell } from 'electron';
import { browserDownloadCompletedPaths } from '../browser/downloads';
import { logger } from '../core/logger';
import { taskManager } from '../task/manager';

function completedDownloadPaths(): unknown[] {
  const completed = taskManager.getTasks().filter(({ status }) => status === 'completed');
  // Tasks without a saved path yield undefined, which never matches, since `isDownloaded` lets
  // only filled strings through.
  return completed.map(({ id }) => taskManager.getTask(id)?.data.savePath);
}

/** Whether a window may have this path opened: only what was downloaded here, whatever a page says. */
function isDownloaded(path: unknown, refusal: string): path is string {
  if (typeof path !== 'string' || !path) return false;
  if (browserDownloadCompletedPaths().includes(path) || completedDownloadPaths().includes(path)) return true;
  logger.warning('下载', `${refusal}: ${path}`);
  return false;
}

async function openPath(path: string): Promise<void> {
  // Electron reports failure by resolving with a message; an empty string means success.
  const failure = await shell.openPath(path);
  if (failure) throw new Error(failure);
}

export async function openFile(path: unknown): Promise<void> {
  if (isDownloaded(path, '拒绝打开非下载记录路径')) await openPath(path);
}

export function showInFolder(path: unknown): void {
  if (isDownloaded(path, '拒绝定位非下载记录路径')) shell.showItemInFolder(path);
}

export const openFolder = () => openPath(app.getPath('downloads'));
