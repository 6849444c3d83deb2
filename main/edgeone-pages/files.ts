import { realpath } from 'node:fs/promises';
import { walkDir } from '../storage/scan';

const MAX_FILES = 1_000_000;

/** Links stay behind, but one that leads nowhere marks a broken build: resolving it fails the walk. */
const checkLink = async (path: string) => void (await realpath(path));

/** The regular files of a build folder. */
export async function listFiles(root: string, signal: AbortSignal) {
  const { files } = await walkDir(await realpath(root), signal, checkLink);
  if (files.length > MAX_FILES) throw new Error('文件数量过多');
  return files;
}
