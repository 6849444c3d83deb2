import type { Dirent } from 'node:fs';
import { open, opendir, realpath, stat, type FileHandle } from 'node:fs/promises';
import { basename, join } from 'node:path';
import { handle, handleFrom, logged } from '../core/ipc';
import type { Tree, TreeFile } from '../task/tree';
import { showOpenDialog } from '../window/open-dialog';
import { validateLocalPath } from './checks';

/** With smaller reads an HTTP upload reaches a third of its speed. */
export const HTTP_PIECE = 1024 * 1024;

/** The requests with which a store's page picks what to upload; `label` names the store in the log. */
export function registerLocalFileIpc(family: 's3' | 'sftp' | 'webdav', label: string): void {
  const sizeOf = logged(`${label} 文件信息`, '', async (path: string) => ({ size: (await stat(path)).size }));
  handleFrom(`${family}:select-files`, (page) =>
    showOpenDialog(page, { title: '选择文件', properties: ['openFile', 'multiSelections'] }),
  );
  handleFrom(`${family}:select-folder`, (page) =>
    showOpenDialog(page, { title: '选择文件夹', properties: ['openDirectory'] }),
  );
  handle(`${family}:stat-file`, (path) => sizeOf(validateLocalPath(path, 'filePath')));
}

export interface LocalFile {
  handle: FileHandle;
  size: number;
}

/** Opens a file before anything is sent: one that cannot be read must not touch its namesake on the server. */
export async function withLocalFile<Result>(path: string, use: (file: LocalFile) => Promise<Result>) {
  // Opening a pipe would wait for ever.
  if (!(await stat(path)).isFile()) throw new Error('所选路径不是文件');
  const handle = await open(path);
  try {
    return await use({ handle, size: (await handle.stat()).size });
  } finally {
    await handle.close();
  }
}

export type LocalTree = Required<Tree<TreeFile & { path: string }>>;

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
): Promise<LocalTree> {
  const tree: LocalTree = { name: basename(root), files: [], folders: [] };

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
