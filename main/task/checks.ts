import { requiredText } from '../core/checks';

const TASK_ID_MAX_LENGTH = 100;

export function validateTaskId(value: unknown): string {
  const taskId = requiredText(value, 'taskId');
  if (taskId.length > TASK_ID_MAX_LENGTH)
    throw new Error(`参数 taskId 长度不能超过 ${TASK_ID_MAX_LENGTH} 字符`);
  return taskId;
}
