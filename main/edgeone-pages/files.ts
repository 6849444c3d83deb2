import { readdir, realpath, stat } from 'node:fs/promises';
import { join } from 'node:path';

const MAX_FILES = 1_000_000;
const SIZES_AT_ONCE = 64;

/**
 * The regular files under a folder, depth first, with "/" between the names of a relative path. Unlike `scanDir` it
 * asks for no file's status, which would take most of the time.
 */
export async function listFiles(root: string, signal: AbortSignal) {
  const files: { path: string; relativePath: string }[] = [];

  async function walk(folder: string, prefix: string): Promise<void> {
    signal.throwIfAborted();
    for (const entry of await readdir(folder, { withFileTypes: true })) {
      const path = join(folder, entry.name);
      if (entry.isFile()) files.push({ path, relativePath: prefix + entry.name });
      else if (entry.isDirectory()) await walk(path, `${prefix}${entry.name}/`);
      // Links stay behind, but one that leads nowhere marks a broken build: resolving it fails the walk.
      else if (entry.isSymbolicLink()) await realpath(path);
    }
  }

  await walk(await realpath(root), '');
  if (files.length > MAX_FILES) throw new Error('文件数量过多');
  return files;
}

export async function totalSizeOf(files: { path: string }[], signal: AbortSignal): Promise<number> {
  let total = 0;
  for (let first = 0; first < files.length; first += SIZES_AT_ONCE) {
    signal.throwIfAborted();
    const batch = files.slice(first, first + SIZES_AT_ONCE);
    for (const { size } of await Promise.all(batch.map(({ path }) => stat(path)))) total += size;
  }
  return total;
}
