import { handle } from '../core/ipc';
import { logger } from '../core/logger';
import { validateTaskId } from './checks';
import { taskManager } from './manager';

const TITLE = '任务管理';

export function registerTaskIpc(): void {
  handle('task:list', () => taskManager.getTasks());
  handle('task:detail', (taskId) => taskManager.getTask(validateTaskId(taskId)));
  handle('task:cancel', (taskId) => {
    const id = validateTaskId(taskId);
    logger.info(TITLE, `取消任务: ${id}`);
    return taskManager.cancelTask(id);
  });
  handle('task:remove', (taskId) => {
    const id = validateTaskId(taskId);
    logger.info(TITLE, `删除任务: ${id}`);
    return taskManager.removeTask(id);
  });
  handle('task:clearCompleted', () => {
    logger.info(TITLE, '清除已完成任务');
    return taskManager.clearCompleted();
  });
}
