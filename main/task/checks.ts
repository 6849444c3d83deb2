const TASK_ID_MAX_LENGTH = 100;

/** A text that a request cannot do without, as it was given. */
export function requiredText(value: unknown, name: string): string {
  if (typeof value !== 'string') throw new Error(`参数 ${name} 必须是字符串类型`);
  if (!value.trim()) throw new Error(`缺少参数 ${name}`);
  return value;
}

export function optionalText(value: unknown, name: string): string {
  if (value === undefined || value === null) return '';
  if (typeof value !== 'string') throw new Error(`参数 ${name} 必须是字符串类型`);
  return value;
}

export function validateTaskId(value: unknown): string {
  const taskId = requiredText(value, 'taskId');
  if (taskId.length > TASK_ID_MAX_LENGTH)
    throw new Error(`参数 taskId 长度不能超过 ${TASK_ID_MAX_LENGTH} 字符`);
  return taskId;
}
