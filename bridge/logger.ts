import { request } from './declare';

export interface LogEntry {
  id: string | number;
  type: string;
  title: string;
  content: string;
  /** ISO-8601, UTC. */
  timestamp: string;
}

/** A console message of a window that begins with this goes into the log as an error. */
export const PAGE_ERROR_MARK = '[page error] ';

export const operatorLog = {
  /** 0 is today, -1 yesterday, down to -30. */
  loggerList: request<(dayOffset?: number) => LogEntry[]>('logger:list'),
};
