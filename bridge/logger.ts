import { request } from './declare';

export interface LogEntry {
  id: string | number;
  type: string;
  title: string;
  content: string;
  /** ISO-8601, UTC. */
  timestamp: string;
}

export const logger = {
  /** 0 is today, -1 yesterday, down to -30. */
  'logger:list': request<(dayOffset?: number) => LogEntry[]>(),
};
