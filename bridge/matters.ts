import { request } from './declare';

/** How many items the list takes, and how many characters their texts, blanks around them not counted. */
export const MATTER_LIMITS = { items: 6, title: 64, content: 1024 };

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
  mattersList: request<() => { success: true; data: MatterItem[]; etag: string }>('matters:list'),
  mattersSave: request<(body: { data: MatterItem[]; etag?: string }) => MattersSaveReply>('matters:save'),
};
