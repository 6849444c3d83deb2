import { task } from '@bridge/task';
import { handle } from '../core/ipc';
import { logger } from '../core/logger';
import { validateTaskId } from './checks';
import { taskManager } from './manager';

const TITLE = '任务管理';

export function registerTaskIpc(): void {
  handle(task.taskList, () => taskManager.getTasks());
  handle(task.taskDetail, (taskId) => taskManager.getTask(validateTaskId(taskId)));
  handle(task.taskCancel, (taskId) => {
    const id = validateTaskId(taskId);
    logger.info(TITLE, `取消任务: ${id}`);
    return taskManager.cancelTask(id);
  });
  handle(task.taskRemove, (taskId) => {
    const id = validateTaskId(taskId);
    logger.info(TITLE, `删除任务: ${id}`);
    return taskManager.removeTask(id);
  });
  handle(task.taskClearCompleted, () => {
    logger.info(TITLE, '清除已完成任务');
    return taskManager.clearCompleted();
  });
}
