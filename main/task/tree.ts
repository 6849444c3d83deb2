import { mkdir } from 'node:fs/promises';
import { dirname, resolve } from 'node:path';
import { createSaveFolder, placeInFolder, unusedPath } from '../core/save-path';
import type { AddLog } from './manager';
import { megabytes, type Saved, type Transfer } from './transfer';

const MAX_DOWNLOAD_FILES = 10_000;

export interface TreeFile {
  /** Inside the tree, with "/" between the names. */
  relativePath: string;
  size: number;
}

/** An entry of a remote folder that its download passes over. */
export interface LeftOut {
  remotePath: string;
  reason: string;
}

/**
 * Names that are no UTF-8, as from a ZIP file of Windows, arrive damaged. Sent back, such a name is nobody's, or that of
 * another entry.
 */
export const isDamaged = (name: string) => name.includes('\ufffd');
export const DAMAGED_NAME = '名称不是 UTF-8 编码';

/** A folder that is transferred with everything in it. */
export interface Tree<File extends TreeFile = TreeFile> {
  name: string;
  files: File[];
  /** Relative paths, parents first; absent where folders exist only through their files. */
  folders?: string[];
  leftOut?: LeftOut[];
}

/** A tree of a file system, which has folders of its own and a full path for each file. */
export type ScannedTree = Tree<TreeFile & { path: string }> & { folders: string[] };

export function checkDownloadCount(count: number): void {
  if (count > MAX_DOWNLOAD_FILES) throw new Error(`文件数量超过上限 ${MAX_DOWNLOAD_FILES}，请缩小下载范围`);
}

function staysInside(relativePath: string): boolean {
  const folder = resolve('download');
  try {
    return placeInFolder(folder, relativePath) !== folder;
  } catch {
    return false;
  }
}

/** Whether a remote entry has a place inside the folder of its download; one that has none is left out. */
export function keepsPlace(relativePath: string, remotePath: string, leftOut: LeftOut[]): boolean {
  if (staysInside(relativePath)) return true;
  leftOut.push({ remotePath, reason: '路径超出保存目录' });
  return false;
}

type Direction = '上传' | '下载';

export function logTree(direction: Direction, { name, files, folders }: Tree, addLog: AddLog): void {
  const totalSize = files.reduce((sum, { size }) => sum + size, 0);
  addLog(`开始${direction}文件夹: ${name}`);
  addLog(`共 ${folders ? `${folders.length} 个子目录, ` : ''}${files.length} 个文件`);
  if (totalSize) addLog(`总大小: ${megabytes(totalSize)} MB`);
}

/** Moves the files one after another, each with its log line and its progress; `move` also hears which comes next. */
export async function moveFiles<File extends TreeFile>(
  direction: Direction,
  files: File[],
  { signal, onProgress, addLog }: Transfer,
  move: (file: File, next?: File) => Promise<unknown>,
): Promise<void> {
  for (const [index, file] of files.entries()) {
    signal.throwIfAborted();
    addLog(`${direction}: ${file.relativePath}`);
    await move(file, files[index + 1]);
    const done = index + 1;
    onProgress(Math.round((done * 100) / files.length), `${done}/${files.length} 个文件`);
  }
  addLog(`文件夹${direction}完成`);
}

/** Comes last, since a long log loses its beginning. */
function reportLeftOut(leftOut: LeftOut[], addLog: AddLog): string | undefined {
  if (!leftOut.length) return undefined;
  for (const { remotePath, reason } of leftOut) addLog(`已跳过（${reason}）: ${remotePath}`);
  const message = `下载完成，已跳过 ${leftOut.length} 项`;
  addLog(message);
  return message;
}

/** Saves a tree in a new folder of the downloads folder; the last message says how much was left out. */
export async function saveTree<File extends TreeFile>(
  tree: Tree<File>,
  transfer: Transfer,
  save: (file: File, savePath: string) => Promise<unknown>,
): Promise<Saved> {
  logTree('下载', tree, transfer.addLog);
  const root = createSaveFolder(tree.name);
  const placeOf = (relativePath: string) => placeInFolder(root, relativePath);
  // Folders come first: a file that has the name of one gives way.
  const parents = tree.files.map(({ relativePath }) => dirname(placeOf(relativePath)));
  for (const folder of new Set([...(tree.folders ?? []).map(placeOf), ...parents])) {
    transfer.signal.throwIfAborted();
    await mkdir(folder, { recursive: true });
  }
  await moveFiles('下载', tree.files, transfer, (file) => save(file, unusedPath(placeOf(file.relativePath))));
  return { savePath: root, message: reportLeftOut(tree.leftOut ?? [], transfer.addLog) };
}
