import type { Stats } from 'node:fs';
import { opendir, realpath, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ScannedTree } from '../task/tree';

const SIZES_AT_ONCE = 64;

/** Says what a link stands for; without an answer it is left out. */
type LinkRule = (path: string) => Promise<Stats | void>;

/**
 * The folders and regular files under a folder, depth first. It leaves out the sizes, which take most of the time, and
 * every path under the folder that `leftOut` matches.
 */
export async function walkDir(root: string, signal: AbortSignal, onLink?: LinkRule, leftOut?: RegExp) {
  const files: { path: string; relativePath: string }[] = [];
  const folders: string[] = [];

  async function walk(folder: string, prefix: string, inside: string[]): Promise<void> {
    // In small steps: a large folder gone through at once stalls the event loop.
    for await (const entry of await opendir(folder, { bufferSize: 256 })) {
      signal.throwIfAborted();
      const relativePath = prefix + entry.name;
      if (leftOut?.test(relativePath)) continue;
      const path = join(folder, entry.name);
      const kind = entry.isSymbolicLink() ? await onLink?.(path) : entry;
      if (kind?.isFile()) files.push({ path, relativePath });
      if (!kind?.isDirectory()) continue;
      const place = await realpath(path);
      if (inside.includes(place)) continue;
      folders.push(relativePath);
      await walk(path, `${relativePath}/`, [...inside, place]);
    }
  }

  await walk(root, '', [await realpath(root)]);
  return { files, folders };
}

export async function sizesOf(files: { path: string }[], signal: AbortSignal): Promise<number[]> {
  const sizes: number[] = [];
  for (let first = 0; first < files.length; first += SIZES_AT_ONCE) {
    signal.throwIfAborted();
    const batch = files.slice(first, first + SIZES_AT_ONCE);
    for (const { size } of await Promise.all(batch.map(({ path }) => stat(path)))) sizes.push(size);
  }
  return sizes;
}

const followLink: LinkRule = (path) => stat(path).catch(() => {});

/** A folder's tree with its sizes. A link is left out or stands for what it points to. */
export async function scanDir(
  root: string,
  { followLinks, signal }: { followLinks: boolean; signal: AbortSignal },
): Promise<ScannedTree> {
  const { files, folders } = await walkDir(root, signal, followLinks ? followLink : undefined);
  const sizes = await sizesOf(files, signal);
  const sized = files.map(({ path, relativePath }, index) => ({ path, relativePath, size: sizes[index]! }));
  return { name: basename(root), files: sized, folders };
}
