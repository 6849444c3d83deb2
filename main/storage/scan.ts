import type { Dirent } from 'node:fs';
import { opendir, realpath, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ScannedTree } from '../task/tree';

/** In small steps: a large folder read at once stalls the event loop. */
async function entriesOf(folder: string): Promise<Dirent[]> {
  const entries: Dirent[] = [];
  for await (const entry of await opendir(folder, { bufferSize: 256 })) entries.push(entry);
  return entries;
}

/** The folders and regular files under a folder, depth first. A link is left out or stands for what it points to. */
export async function scanDir(
  root: string,
  { followLinks, signal }: { followLinks: boolean; signal: AbortSignal },
): Promise<ScannedTree> {
  const tree: ScannedTree = { name: basename(root), files: [], folders: [] };

  async function scan(folder: string, prefix: string, inside: string[]): Promise<void> {
    for (const entry of await entriesOf(folder)) {
      signal.throwIfAborted();
      const isLink = entry.isSymbolicLink();
      if (isLink && !followLinks) continue;
      const path = join(folder, entry.name);
      const relativePath = prefix + entry.name;
      const stats = isLink ? await stat(path).catch(() => undefined) : await stat(path);
      if (stats?.isFile()) tree.files.push({ path, relativePath, size: stats.size });
      if (!stats?.isDirectory()) continue;
      const place = await realpath(path);
      if (inside.includes(place)) continue;
      tree.folders.push(relativePath);
      await scan(path, `${relativePath}/`, [...inside, place]);
    }
  }

  await scan(root, '', [await realpath(root)]);
  return tree;
}
