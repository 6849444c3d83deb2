import { request } from './declare';

/** How encryption is switched off: with this machine's key, with the recovery password, or without the secrets. */
export type DisableMode = 'device' | 'password' | 'discard';

export const safe = {
  /** Null: off. True: on, and this machine unlocks it. False: on, and only the recovery password helps. */
  safeStatus: request<() => boolean | null>('safe:status'),
  /** Both answer the id of a desktop task. */
  safeEnable: request<(password: string) => string>('safe:enable'),
  safeDisable: request<(choice: { mode: DisableMode; password?: string }) => string>('safe:disable'),
};
