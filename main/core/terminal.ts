const FAILED_REQUEST = 'Error occurred in handler for ';

/**
 * Electron prints a stack for every request that rejects, and has no switch against it. A node that is down would fill
 * the terminal with failures that the page already shows. ELECTRON_ENABLE_LOGGING brings the stacks back.
 */
export function keepFailedRequestsOutOfTerminal(): void {
  if (process.env.ELECTRON_ENABLE_LOGGING) return;
  const print = console.error;
  console.error = (...args: unknown[]) => {
    if (typeof args[0] !== 'string' || !args[0].startsWith(FAILED_REQUEST)) print(...args);
  };
}
