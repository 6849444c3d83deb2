import { realpath } from 'node:fs/promises';
import { walkDir } from '../storage/scan';

const MAX_FILES = 1_000_000;

/** What tools leave in a folder: secrets, and whole packages and histories, which no site may show. */
const PRIVATE = /^(\.git|\.env(\..*)?|\.edgeone|\.DS_Store|node_modules)$/;

/** Links stay behind, but one that leads nowhere marks a broken build: resolving it fails the walk. */
const checkLink = async (path: string) => void (await realpath(path));

/** The regular files of a build folder that may go public. */
export async function listFiles(root: string, signal: AbortSignal) {
  const { files } = await walkDir(await realpath(root), signal, checkLink, PRIVATE);
  if (files.length > MAX_FILES) throw new Error('文件数量过多');
  return files;
}
