import { realpath } from 'node:fs/promises';
import { walkDir } from '../storage/scan';

const MAX_FILES = 1_000_000;

/**
 * What tools leave in a folder, and no site may show: secrets and whole histories anywhere, and the packages of the
 * project itself. A node_modules further down holds the fonts and pictures that a build took from packages.
 */
const PRIVATE = /^node_modules$|(^|[/\\])(\.git|\.env(\..*)?|\.edgeone|\.DS_Store)([/\\]|$)/;

/** Links stay behind, but one that leads nowhere marks a broken build: resolving it fails the walk. */
const checkLink = async (path: string) => void (await realpath(path));

/** The regular files of a build folder that may go public. */
export async function listFiles(root: string, signal: AbortSignal) {
  const { files } = await walkDir(await realpath(root), signal, checkLink, PRIVATE);
  if (files.length > MAX_FILES) throw new Error('文件数量过多');
  return files;
}
