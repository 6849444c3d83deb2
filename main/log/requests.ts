import { operatorLog } from '@bridge/logger';
import { handle } from '../core/ipc';
import { logger } from '../core/logger';

function checkDayOffset(value: unknown): number {
  const offset = Number(value ?? 0);
  if (!(offset >= -30 && offset <= 0)) throw new Error('天数偏移无效，仅支持 -30 到 0');
  return offset;
}

export function registerLoggerIpc(): void {
  handle(operatorLog.loggerList, (dayOffset) => logger.getList(checkDayOffset(dayOffset)));
}
