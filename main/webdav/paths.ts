/*
 * Turns path arguments into absolute remote paths, and tells a path's parent and whether it is the
 * root.
 */
import { validateRemotePath } from '../storage/checks';
import { withoutTrailingSlashes } from '../storage/names';

export function normalizeFilePath(value: unknown): string {
  const path = validateRemotePath(value, 'path');
  return path.startsWith('/') ? path : `/${path}`;
}

export const normalizeDirPath = (value: unknown) =>
  value === undefined || value === null || value === '' ? '/' : normalizeFilePath(value);

export function parentPath(path: string): string {
  const entry = withoutTrailingSlashes(path);
  // "/a/b" gives "/a"; "/a" leaves nothing, so "/" stands in. Unclamped, -1 would cut a slashless
  // name short.
  return entry.slice(0, Math.max(0, entry.lastIndexOf('/'))) || '/';
}

/** An address drops its "." segments on the way to the server. */
export const isRoot = (path: string) => path.split('/').every((name) => name === '' || name === '.');
