import { request } from './declare';

export const background = {
  backgroundChoose: request<() => { canceled: boolean }>('background:choose'),
  /** The stored JPEG, or nothing when there is none. */
  backgroundRead: request<() => Uint8Array | null>('background:read'),
};
