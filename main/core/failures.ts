import { logger } from './logger';

const describe = (error: unknown) =>
  error instanceof Error ? (error.stack ?? error.message) : String(error);

/**
 * Logs what nobody has caught. Electron would show a box in English and write nothing. The program goes on: the failure
 * concerns one connection or one window, and the others must not lose their work.
 */
export function logUncaughtFailures(): void {
  process.on('uncaughtException', (error) => logger.error('程序异常', describe(error)));
  process.on('unhandledRejection', (reason) => logger.error('程序异常', describe(reason)));
}
