/**
 * Types for the plain JavaScript in chromium.mjs; undefined means no program was found.
 */
export function chromiumPath(options?: { headless?: boolean }): string | undefined;
export function isHeadlessShell(path: string): boolean;
