import type { Api } from '@bridge/api';

declare global {
  /** The bridge to the main process, placed on the page by the preload script. */
  const api: Api;
}
