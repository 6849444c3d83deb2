import { PAGE_ERROR_MARK } from '@bridge/logger';

/** Has the main process write an error of this window's page to the log. */
export const logPageError = (error: unknown) =>
  console.error(
    `${PAGE_ERROR_MARK}${location.hash.slice(1)}\n${(error instanceof Error && error.stack) || error}`,
  );
