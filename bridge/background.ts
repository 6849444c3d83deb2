import { request } from './declare';

export const background = {
  'background:choose': request<() => { canceled: boolean }>(),
  /** The stored JPEG, or nothing when there is none. */
  'background:read': request<() => Uint8Array | null>(),
};
