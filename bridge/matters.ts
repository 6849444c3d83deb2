import { request } from './declare';

export interface MatterItem {
  title: string;
  content?: string;
  /** Milliseconds since 1970, or a text that names a date and time. */
  time: number | string;
  isUrgent: boolean;
  [more: string]: unknown;
}

export type MattersSaveReply =
  { success: true; etag: string } | { success: false; code: string; message: string };

export const matters = {
  'matters:list': request<() => { success: true; data: MatterItem[]; etag: string }>(),
  'matters:save': request<(body: { data: MatterItem[]; etag?: string }) => MattersSaveReply>(),
};
